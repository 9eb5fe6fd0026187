import { expect, it } from 'vitest';
import { setAppContext } from '../../../kit/data/app-context.ts';
import { exportedCommitments, procoreCommitments, procoreSubmittals } from './procore.ts';
import { projectIif } from './project-iif.ts';
import { quickBooksBills, quickBooksInvoices, quickBooksVendors } from './quickbooks.ts';
import { sagePurchaseJournal, sageSalesJournal, sageVendors } from './sage.ts';
import { xeroBills, xeroContacts, xeroSalesInvoices } from './xero.ts';

const TODAY = '2025-11-09';
const project_name = 'Tower';
const claim = {
  id: 4,
  status: 'approved',
  claim_number: 2,
  invoice_date: '2025-03-01',
  gross_amount: 113,
  tax_amount: 13,
  holdback_amount: 10,
  project_name,
  client_name: 'Owner',
};
const bill = {
  id: 5,
  status: 'pending',
  invoice_number: 'A-1',
  vendor_name: 'Acme',
  category: 'Material',
  amount: 500,
  tax_amount: 65,
  project_name,
};
const vendor = {
  name: 'Béton\t"Est",\nInc',
  contact_name: ' Mary  Ann Smith',
  phone: '+1 416',
  city: 'Laval',
  postal: 'H7A',
  wsib_account: '77',
  notes: 'Net 30',
};

/** The lines after the first `skip`, with | for a tab. */
const linesOf = (text: string, skip: number) => text.replaceAll('\t', '|').split('\r\n').slice(skip);

it('writes a project as IIF: each real record once, before tax, on one line', () => {
  const cost = { entry_date: '2025-02-01', status: 'approved', amount: 9 };
  const { text, fileName, count } = projectIif(
    { name: 'Tower A / 2', client: 'Owner' },
    {
      costEntries: [
        { ...cost, id: 1, amount: -12.5, vendor: '"Acme" Ltd', description: '4" pipe\nreturned', category: 'material' },
        { ...cost, invoice_number: ' a-1', vendor: 'ACME Inc.' },
        { ...cost, vendor: 'Depreciation', category: 'indirect' },
        { ...cost, vendor: 'Internal Equipment', category: 'equipment' },
        { ...cost, vendor: 'Overhead Pool', category: 'other' },
        { ...cost, status: 'Rejected' },
        { ...cost, status: 'pending', category: 'subcontract' },
        { ...cost, amount: 0 },
      ],
      arClaims: [claim, { ...claim, status: 'draft' }],
      apInvoices: [bill, { ...bill, status: 'void' }],
      journalEntries: [{ id: 6, entry_date: '2025-04-02', amount: 7, debit_account: 'Cash', credit_account: 'Revenue' }],
    },
    TODAY,
  );
  expect([fileName, count]).toEqual(['Tower_A_2-20251109.iif', 4]);
  expect(linesOf(text, 8)).toEqual([
    'TRNS|BILL|2025/02/01|Accounts Payable| Acme  Ltd|Tower A / 2|12.50|1|4" pipe returned',
    'SPL|BILL|2025/02/01|Construction Costs| Acme  Ltd|Tower A / 2|-12.50|1|material',
    'ENDTRNS',
    'TRNS|INVOICE|2025/03/01|Accounts Receivable|Owner|Tower A / 2|100.00|4|Progress claim',
    'SPL|INVOICE|2025/03/01|Construction Revenue|Owner|Tower A / 2|-100.00|4|',
    'ENDTRNS',
    'TRNS|BILL|2025/11/09|Accounts Payable|Acme|Tower A / 2|-500.00|A-1|',
    'SPL|BILL|2025/11/09|Construction Costs|Acme|Tower A / 2|500.00|A-1|',
    'ENDTRNS',
    'TRNS|GENJRNL|2025/04/02|Cash||Tower A / 2|7.00|6|',
    'SPL|GENJRNL|2025/04/02|Revenue||Tower A / 2|-7.00|6|',
    'ENDTRNS',
    '',
  ]);
});

it('writes QuickBooks transactions that balance, a credit too', () => {
  expect(linesOf(quickBooksInvoices([claim], TODAY), 3)).toEqual([
    'TRNS||INVOICE|3/1/2025|Accounts Receivable|Owner|113.00|2|Project: Tower',
    'SPL||INVOICE|3/1/2025|Construction Revenue|Owner|-100.00|Project: Tower',
    'SPL||INVOICE|3/1/2025|HST/GST Payable|Owner|-13.00|',
    'SPL||INVOICE|3/1/2025|Holdback Receivable|Owner|10.00|Statutory holdback',
    'SPL||INVOICE|3/1/2025|Accounts Receivable|Owner|-10.00|Holdback offset',
    'ENDTRNS',
    '',
  ]);
  expect(linesOf(quickBooksBills([{ ...bill, amount: -500, tax_amount: 0, category: 'material' }], TODAY), 3)).toEqual([
    'TRNS||BILL|11/9/2025|Accounts Payable|Acme|500.00|A-1|Project: Tower',
    'SPL||BILL|11/9/2025|Cost of Goods Sold|Acme|-500.00|Project: Tower',
    'ENDTRNS',
    '',
  ]);
});

const commitments = exportedCommitments(
  [{ id: 3, company_name: 'Bayline', trade: 'HVAC', contract_value: 900, contract_start: '2025-03-01' }],
  [{ po_number: 'PO-1', status: 'issued', vendor_name: 'Acme', description: 'Panels', amount: 40 }, { status: 'draft' }],
);

it.each([
  ['QuickBooks vendors', quickBooksVendors([vendor]), ['VEND|Béton  Est , Inc|Béton  Est , Inc||Laval, H7A|+1 416|||WSIB#77 · Net 30', '']],
  ['Sage vendors', sageVendors([vendor]), ['VEND-0001,"Béton|""Est"",\nInc", Mary  Ann Smith,,,Laval,,H7A,Canada,+1 416,,,77,CAD,Yes,No']],
  ['Sage sales', sageSalesJournal([claim]), ['2,2025-03-01,Owner,Tower,Progress claim 2,100.00,13.00,10.00,113.00,approved,,Net 30']],
  ['Sage purchases', sagePurchaseJournal([bill]), ['A-1,,Acme,Tower,,Material,500.00,65.00,565.00,pending,,No']],
  [
    'Xero contacts',
    xeroContacts([{ ...vendor, name: 'Acme' }]),
    ['Acme,,Mary,Ann Smith,,,Laval,,H7A,Canada,+1 416,,,GST on Income,GST on Expenses'],
  ],
  [
    'Xero sales',
    xeroSalesInvoices([claim]),
    ['Owner,,,,,,Canada,2,Tower,01/03/2025,,113.00,13.00,Progress claim 2 — Tower,1,100.00,200,GST on Income,Project,Tower,CAD'],
  ],
  [
    'Xero bills',
    xeroBills([{ ...bill, category: 'Labour', tax_amount: 0 }]),
    ['Acme,,A-1,Tower,,,500.00,0.00,Labour — Tower,1,500.00,477,No GST,Project,Tower,CAD'],
  ],
  [
    'Procore commitments',
    procoreCommitments(commitments),
    ['3,HVAC,Bayline,Pending Signature,03/01/2025,,,900.00,', 'PO-1,Panels,Acme,issued,,,,40.00,'],
  ],
  [
    'Procore submittals',
    procoreSubmittals([{ submittal_number: 'S-1', status: 'Rejected', required_date: 'soon' }]),
    ['S-1,,,Submittal,Revise and Resubmit,0,soon,,,,'],
  ],
])('writes %s', (_name, text, lines) => expect(linesOf(text, 1)).toEqual(lines));

it("names the company's currency, and dates invoices for Xero as its country does", () => {
  setAppContext({ settings: { currency: 'USD', market: 'US' } });
  for (const file of [sageVendors([vendor]), xeroSalesInvoices([claim]), xeroBills([bill])]) expect(file).toMatch(/,USD\b/);
  expect(xeroSalesInvoices([claim])).toContain(',03/01/2025,');
});
