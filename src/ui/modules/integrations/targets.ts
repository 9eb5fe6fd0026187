import type { Project } from '../../kit/index.ts';
import { procoreCommitments, procoreCompanies, procoreSubmittals } from '../../shared/accounting/exports/procore.ts';
import { quickBooksBills, quickBooksCustomers, quickBooksInvoices, quickBooksVendors } from '../../shared/accounting/exports/quickbooks.ts';
import { sageCustomers, sagePurchaseJournal, sageSalesJournal, sageVendors } from '../../shared/accounting/exports/sage.ts';
import { xeroBills, xeroContacts, xeroSalesInvoices } from '../../shared/accounting/exports/xero.ts';
import { type Loader, loadBills, loadClaims, loadCommitments, loadCustomers, loadSubmittals, loadVendors } from './records.ts';

const EXPORT_KINDS = {
  customers: { label: 'Customers', description: 'Project clients with name, address, GST #' },
  vendors: { label: 'Vendors / Subs', description: 'Vendors + subcontractors with WSIB + T5018 status' },
  invoices: { label: 'AR Invoices', description: 'Progress claims with HST + holdback breakdown' },
  bills: { label: 'AP Bills', description: 'Vendor invoices with HST recoverable' },
};

export interface ExportKind {
  id: keyof typeof EXPORT_KINDS;
  label: string;
  description: string;
  build(projects: readonly Project[], today: string): Promise<{ count: number; text: string }>;
}

export interface Target {
  id: string;
  name: string;
  description: string;
  extension: 'iif' | 'csv';
  kinds: ExportKind[];
  /** How to import; what stands between asterisks is emphasised. */
  steps: string[];
}

const kind = <Item>(
  id: ExportKind['id'],
  load: Loader<Item>,
  format: (items: readonly Item[], today: string) => string,
  texts = EXPORT_KINDS[id],
): ExportKind => ({
  id,
  ...texts,
  async build(projects, today) {
    const items = await load(projects);
    return { count: items.length, text: format(items, today) };
  },
});

const SAVE_CSV = 'Save the CSV file from the export above';
const COMPANIES = 'Vendors and companies — name, trade, phone, email, license #';

export const ACCOUNTING_TARGETS: Target[] = [
  {
    id: 'quickbooks',
    name: 'QuickBooks',
    description: 'Desktop + Online. Generates IIF files importable via File → Utilities → Import → IIF Files.',
    extension: 'iif',
    kinds: [
      kind('customers', loadCustomers, quickBooksCustomers),
      kind('vendors', loadVendors, quickBooksVendors),
      kind('invoices', loadClaims, quickBooksInvoices),
      kind('bills', loadBills, quickBooksBills),
    ],
    steps: [
      'Save the IIF file from the export above',
      'In QuickBooks: *File → Utilities → Import → IIF Files*',
      'Select the saved file. QuickBooks creates customers / vendors / transactions in one shot',
      'Review imported records before reconciling',
    ],
  },
  {
    id: 'sage50',
    name: 'Sage 50 Canadian Edition',
    description: 'Generates CSV files importable via File → Import / Export → Import Records.',
    extension: 'csv',
    kinds: [
      kind('customers', loadCustomers, sageCustomers),
      kind('vendors', loadVendors, sageVendors),
      kind('invoices', loadClaims, sageSalesJournal),
      kind('bills', loadBills, sagePurchaseJournal),
    ],
    steps: [
      SAVE_CSV,
      'In Sage 50: *File → Import / Export → Import Records*',
      'Pick the matching template (Customer / Vendor / Sales Journal / Purchase Journal)',
      'Map columns (auto-mapped if you use our headers as-is)',
    ],
  },
  {
    id: 'xero',
    name: 'Xero',
    description: 'Generates CSV files importable via Settings → Import → Sales Invoices / Bills / Contacts.',
    extension: 'csv',
    kinds: [
      kind('customers', loadCustomers, xeroContacts),
      kind('vendors', loadVendors, xeroContacts),
      kind('invoices', loadClaims, xeroSalesInvoices),
      kind('bills', loadBills, xeroBills),
    ],
    steps: [
      SAVE_CSV,
      'In Xero: *Settings → Import → Contacts / Sales Invoices / Bills*',
      'Upload the CSV — Xero auto-maps fields',
      'Review the dry-run preview before committing',
    ],
  },
  {
    id: 'procore',
    name: 'Procore',
    description:
      "Generates CSV files matching Procore's bulk-import templates for Cost Codes, Commitments, Submittals, RFIs, Daily Logs, and Vendors.",
    extension: 'csv',
    kinds: [
      kind('customers', loadCustomers, procoreCompanies, { label: 'Vendors / Companies', description: COMPANIES }),
      kind('vendors', loadVendors, procoreCompanies, { label: 'Vendors', description: COMPANIES }),
      kind('invoices', loadCommitments, procoreCommitments, {
        label: 'Commitments',
        description: 'Subcontracts and POs with vendor, amount, dates',
      }),
      kind('bills', loadSubmittals, procoreSubmittals, {
        label: 'Submittals',
        description: 'Submittals with spec section, status, revision, and due dates',
      }),
    ],
    steps: [
      SAVE_CSV,
      'In Procore: navigate to the relevant tool (Directory, Commitments, Submittals, etc.)',
      'Use the *Import* button and select the saved CSV file',
      'Review the import preview and confirm — Procore validates required fields before committing',
    ],
  },
];
