import type { Id } from '../../../contract/operation.ts';
import { sameText } from '../../../rules/values/text.ts';
import { normalized, trimmed } from '../../../rules/values/values.ts';
import type { Row } from '../../../schema/tables.ts';

/** A company from any list: vendors, subcontractors or contacts. Missing fields are empty strings. */
export interface CompanyRecord {
  name: string;
  source: 'Vendor List' | 'Subcontractors' | 'Directory';
  vendor_id?: Id;
  contact_name: string;
  phone: string;
  email: string;
  address: string;
  city: string;
  province: string;
  postal: string;
  /** All of its trades, with commas. */
  trade: string;
  /** The one of them that the project has a budget for, spelled as there; else the first. */
  scope: string;
  wsib_account: string;
  wsib_expiry: string;
  insurance_expiry: string;
  gst_number: string;
  payment_terms: string;
}

interface CompanyLists {
  vendors?: Partial<Row<'vendors'>>[];
  subcontractors?: Partial<Row<'subcontractors'> & { vendor_name: string | null }>[];
  contacts?: Partial<Row<'contacts'>>[];
  budget?: Partial<Row<'masterformat_budget'>>[];
}

const DETAILS = [
  'contact_name',
  'phone',
  'email',
  'address',
  'city',
  'province',
  'postal',
  'trade',
  'wsib_account',
  'wsib_expiry',
  'insurance_expiry',
  'gst_number',
  'payment_terms',
] as const;

type Found = Record<string, unknown>;

function company(source: CompanyRecord['source'], name: unknown, vendor: unknown, from: Found): CompanyRecord {
  const details = Object.fromEntries(DETAILS.map(key => [key, trimmed(from[key])])) as Record<(typeof DETAILS)[number], string>;
  return { name: trimmed(name), source, vendor_id: (vendor as Id | null) ?? undefined, scope: '', ...details };
}

/** All companies, merged by name. Vendors take precedence; later lists only fill empty fields. */
export function knownCompanies({ vendors = [], subcontractors = [], contacts = [], budget = [] }: CompanyLists): CompanyRecord[] {
  const all = [
    ...vendors.map(vendor => company('Vendor List', vendor.name, vendor.id, { ...vendor, trade: vendor.trades })),
    ...subcontractors.map(subcontractor =>
      company('Subcontractors', subcontractor.company_name || subcontractor.vendor_name, subcontractor.vendor_id, {
        contact_name: subcontractor.contact_name,
        phone: subcontractor.phone,
        email: subcontractor.email,
        trade: subcontractor.trade,
        wsib_account: subcontractor.wsib_account,
        wsib_expiry: subcontractor.wsib_expiry,
        insurance_expiry: subcontractor.insurance_expiry,
      }),
    ),
    ...contacts.map(contact =>
      company('Directory', contact.company, undefined, {
        ...contact,
        contact_name: [contact.first_name, contact.last_name].filter(Boolean).join(' '),
        phone: contact.phone || contact.mobile,
        postal: contact.postal_code,
      }),
    ),
  ];
  const byName = new Map<string, CompanyRecord>();
  for (const entry of all) {
    if (!entry.name) continue;
    const key = entry.name.toLowerCase();
    const first = byName.get(key);
    if (!first) byName.set(key, entry);
    else {
      first.vendor_id ??= entry.vendor_id;
      for (const detail of DETAILS) first[detail] ||= entry[detail];
    }
  }
  const budgeted = new Map(budget.map(line => [normalized(line.scope), trimmed(line.scope)]));
  for (const found of byName.values()) {
    const trades = found.trade.split(',').map(trimmed).filter(Boolean);
    // The name of a scope may itself have a comma.
    found.scope = [found.trade, ...trades].map(trade => budgeted.get(normalized(trade))).find(Boolean) ?? trades[0] ?? '';
  }
  return [...byName.values()].sort((a, b) => a.name.localeCompare(b.name));
}

/** The vendor of this name; none when the vendor list has none. */
export const vendorIdOf = (name: unknown, vendors: readonly Partial<Row<'vendors'>>[]): Id | null =>
  vendors.find(vendor => sameText(vendor.name, name))?.id ?? null;

/**
 * Copies a record and fills the empty fields of the map with the details of the company that was picked for it:
 * `{ phone: 'phone', vendor_name: 'name' }`. When another company is picked after a slip, what the first one filled in gives way.
 */
export function companyFiller<Record_ extends object>(map: { [K in keyof Record_]?: keyof CompanyRecord }) {
  let given: Found = {};
  return (record: Record_, from: CompanyRecord): Record_ => {
    const filled = { ...record } as Found;
    for (const [field, detail] of Object.entries(given)) if (filled[field] === detail) filled[field] = '';
    given = {};
    for (const [field, detail] of Object.entries(map) as [string, keyof CompanyRecord][]) {
      if (from[detail] && trimmed(filled[field]) === '') filled[field] = given[field] = from[detail];
    }
    return filled as Record_;
  };
}
