/**
 * Describes seven construction contract forms as plain data, one record per form, so that a sheet
 * can be completed for whichever form is chosen. A record supplies the wording that changes
 * between forms: who signs opposite the Owner, who advises, what the price is called and which
 * documents join the usual list. The sentences often repeat those names as plain text, so a change
 * to `party`, `adviser` or `priceLabel` has to be carried into `summary` and `work` by hand. The
 * list is typed `readonly`, which blocks additions at compile time but freezes nothing at run
 * time.
 */
export interface CcdcForm {
  /**
   * Differs in each entry, so it can identify a form. A number would not do, because CCDC 5A and
   * CCDC 5B are separate forms with different duties.
   */
  code: string;
  /**
   * A four-digit year kept as text. It varies by form, from 2016 for CCDC 3 to 2026 for CCDC 14.
   */
  edition: string;
  /**
   * Doesn't include the code, and titles overlap: those of CCDC 2, 14 and 17 all contain
   * "Stipulated Price Contract".
   */
  title: string;
  /** Who contracts with the Owner. */
  party: string;
  /**
   * Varies because the amount means different things: a fixed sum in CCDC 2, an estimated total in
   * CCDC 4, a fee in CCDC 5A.
   */
  priceLabel: string;
  /** Who advises the Owner. */
  adviser: string;
  /** Contract documents that this form adds to the usual list. */
  extraDocs?: string[];
  /**
   * Explains the form to someone choosing one; the binding "shall" sentences are in `work`.
   */
  summary: string;
  /**
   * Speaks of documents "listed below" and of amounts "recorded below", so it has to stand above
   * both on a sheet.
   */
  work: string;
}

/**
 * Has no scheme. Used as a link target as it stands, a browser would read it as a relative path.
 */
export const CCDC_ADDRESS = 'www.ccdc.org';
export const CCA_ADDRESS = 'www.cca-acc.com';

/** The standard forms that a particulars sheet can complete. The forms are licensed: all wording here is our own. */
export const CCDC_FORMS: readonly CcdcForm[] = [
  {
    code: 'CCDC 2',
    edition: '2020',
    title: 'Stipulated Price Contract',
    party: 'Contractor',
    priceLabel: 'Contract Price',
    adviser: 'Consultant',
    summary: 'Fixed lump-sum contract between Owner and Contractor for a defined scope of Work.',
    work: 'The Contractor shall perform the Work for the Contract Price, as described in the Contract Documents listed below.',
  },
  {
    code: 'CCDC 3',
    edition: '2016',
    title: 'Cost Plus Contract',
    party: 'Contractor',
    priceLabel: 'Fee and Upset Price',
    adviser: 'Consultant',
    extraDocs: ['Fee basis (fixed / %) and upset price, if any'],
    summary: 'Owner pays the Cost of the Work plus a Fee; an upset (maximum) price is optional.',
    work: 'The Contractor shall perform the Work as described in the Contract Documents and be paid the Cost of the Work plus the Fee, as defined in the standard form. Any upset (maximum) price and the fee basis are recorded below.',
  },
  {
    code: 'CCDC 4',
    edition: '2023',
    title: 'Unit Price Contract',
    party: 'Contractor',
    priceLabel: 'Estimated Contract Price',
    adviser: 'Consultant',
    extraDocs: ['Schedule of Unit Prices and estimated quantities'],
    summary: 'Payment by unit rates applied to measured quantities of work actually performed.',
    work: 'The Contractor shall perform the Work as described in the Contract Documents and be paid at the unit prices in the Schedule of Unit Prices for quantities actually performed and measured. The amount below is the estimated total at the estimated quantities.',
  },
  {
    code: 'CCDC 5A',
    edition: '2025',
    title: 'Construction Management Contract — for Services',
    party: 'Construction Manager',
    priceLabel: "Construction Manager's Fee",
    adviser: 'Consultant',
    summary: 'Owner retains a Construction Manager as adviser; the Owner contracts each trade directly.',
    work: 'The Construction Manager shall provide pre-construction and construction-phase services. Trade contracts are made directly between the Owner and each trade contractor; the Construction Manager does not perform the Work.',
  },
  {
    code: 'CCDC 5B',
    edition: '2025',
    title: 'Construction Management Contract — for Services and Construction',
    party: 'Construction Manager',
    priceLabel: 'Fee and Price',
    adviser: 'Consultant',
    summary: 'The Construction Manager advises the Owner and also performs the construction, holding the trade contracts.',
    work: 'The Construction Manager shall provide pre-construction services and perform the construction of the Work, contracting with trade contractors in its own name. Compensation is on the basis set out in the standard form; the agreed fee and price are recorded below.',
  },
  {
    code: 'CCDC 14',
    edition: '2026',
    title: 'Design-Build Stipulated Price Contract',
    party: 'Design-Builder',
    priceLabel: 'Contract Price',
    adviser: "Owner's Consultant",
    extraDocs: ["Owner's Statement of Requirements"],
    summary: 'Single contract for design and construction against the Owner’s Statement of Requirements.',
    work: "The Design-Builder shall provide the design services and perform the Work for the Contract Price, to meet the Owner's Statement of Requirements listed in the Contract Documents.",
  },
  {
    code: 'CCDC 17',
    edition: '2025',
    title: 'Stipulated Price Contract between Owner and Trade Contractor',
    party: 'Trade Contractor',
    priceLabel: 'Contract Price',
    adviser: 'Construction Manager',
    summary: 'Construction-management projects: the Owner contracts each trade directly; the Construction Manager administers.',
    work: "The Trade Contractor shall perform its trade Work for the Contract Price, as described in the Contract Documents listed below, under the administration of the Owner's Construction Manager.",
  },
];
