/**
 * Provides the headings for contract clauses and a starting set of clauses filed under them. A
 * clause points to its heading by repeating the text, and both sides are plain strings, so the
 * compiler won't notice a renamed heading that leaves clauses behind. Two headings, "Insurance &
 * Bonds" and "General", have no starter clause. The clause bodies carry merge fields in double
 * braces, some of which, such as `lien_statute` and `wcb`, also occur in the starter templates.
 */
export const CLAUSE_CATEGORIES = [
  'Supplementary Conditions',
  'Payment',
  'Schedule',
  'Insurance & Bonds',
  'Exclusions',
  'Safety',
  'Warranty',
  'General',
];

/**
 * Each `key` is unique and starts with "s-". The text around a field decides what its value must
 * look like: percentages are bare numbers because the sign is already there, while `ld_per_day`
 * and `ld_cap` have no dollar sign in the text. With `change_markup_pct` at 10, own work costing
 * $1,000 is valued at $1,100, and a credit of $1,000 likewise becomes $1,100. The winter clause
 * has no fields and reads the same in every contract.
 */
export const STARTER_CLAUSES = [
  {
    key: 's-holdback-stages',
    category: 'Payment',
    title: 'Holdback — release in two stages',
    body: 'The {{holdback_pct}}% holdback retained under the {{lien_statute}} is released in two stages. The holdback on the work done up to substantial performance is released once its holdback period has passed with no lien preserved. The balance is released once the holdback period after completion has passed. Each release follows receipt of a {{wcb}} clearance certificate and a statutory declaration.',
  },
  {
    key: 's-change-pricing',
    category: 'Supplementary Conditions',
    title: 'Change pricing — markup on changes',
    body: "Changes are valued at the actual cost of labour, materials and equipment, plus {{change_markup_pct}}% for overhead and profit on the Contractor's own work and {{sub_markup_pct}}% on subcontracted work. Credits carry the same markup.",
  },
  {
    key: 's-ld',
    category: 'Schedule',
    title: 'Liquidated damages',
    body: "The Contractor shall pay the Owner {{ld_per_day}} for each calendar day by which the work is delayed past the date set for substantial performance, up to {{ld_cap}} in all. The parties agree that this is a genuine pre-estimate of the Owner's loss and not a penalty.",
  },
  {
    key: 's-winter',
    category: 'Exclusions',
    title: 'Winter conditions excluded',
    body: 'The price excludes winter heat, hoarding, snow removal and cold-weather protection of concrete. Where the schedule needs them, they are provided as a change, at cost plus the agreed markup.',
  },
  {
    key: 's-escalation',
    category: 'Supplementary Conditions',
    title: 'Material price escalation',
    body: 'If the supplier price of {{escalation_materials}} moves by more than {{escalation_threshold_pct}}% between the date of the bid and the date of purchase, the contract price is adjusted by the documented difference, up or down.',
  },
  {
    key: 's-site-safety',
    category: 'Safety',
    title: 'Site safety and prime contractor',
    body: 'The Contractor is the constructor or prime contractor for the site under the occupational health and safety legislation of {{province}}. It shall keep a site-specific safety plan and stay in good standing with {{wcb}} until the work is complete.',
  },
  {
    key: 's-warranty-ext',
    category: 'Warranty',
    title: 'Extended roofing warranty',
    body: "Beyond the one-year warranty, the Contractor shall provide a {{roof_warranty_years}}-year manufacturer's warranty and a {{roof_installer_years}}-year installer's warranty for the roofing, both issued to the Owner at substantial performance.",
  },
];
