import { joinFilled } from '../../../../rules/values/text.ts';
import type { Cell } from '../../../kit/data/cell.ts';
import { expenseAccountFor } from './expense-accounts.ts';
import { dateAs, iifText, twoDecimals } from './formats.ts';
import { type Bill, billAmounts, type Claim, type Contact, claimAmounts } from './records.ts';

const file = (lines: Cell[][]) => iifText(lines, text => text.replace(/[\t\r\n"]/g, ' ').trim());
const iifDate = dateAs((year, month, day) => `${Number(month)}/${Number(day)}/${year}`);

const reachedAt = (contact: Contact) => [
  contact.address,
  joinFilled(', ', contact.city, contact.province, contact.postal),
  contact.phone,
  contact.email,
];

export const quickBooksCustomers = (customers: readonly Contact[]): string =>
  file([
    ['!CUST', 'NAME', 'BADDR1', 'BADDR2', 'PHONE1', 'EMAIL', 'TAXABLE', 'TAXITEM', 'NOTE'],
    ...customers.map(customer => ['CUST', customer.name, ...reachedAt(customer), 'Y', 'HST', customer.notes]),
  ]);

export const quickBooksVendors = (vendors: readonly Contact[]): string =>
  file([
    ['!VEND', 'NAME', 'PRINTAS', 'BADDR1', 'BADDR2', 'PHONE1', 'EMAIL', 'TAXID', 'NOTE'],
    ...vendors.map(vendor => {
      const note = joinFilled(' · ', vendor.wsib_account && `WSIB#${vendor.wsib_account}`, vendor.notes);
      return ['VEND', vendor.name, vendor.name, ...reachedAt(vendor), vendor.gst_number, note];
    }),
  ]);

type Posting = [account: string, amount: number, memo: string];

interface Transaction {
  type: 'INVOICE' | 'BILL';
  date: string | null | undefined;
  name: Cell;
  number: Cell;
  /** The first is the transaction's own line, the others are its splits. */
  postings: Posting[];
}

/** Negative parts get their split too, or a credit would not balance. */
const transactions = (all: readonly Transaction[], today: string) =>
  file([
    ['!TRNS', 'TRNSID', 'TRNSTYPE', 'DATE', 'ACCNT', 'NAME', 'AMOUNT', 'DOCNUM', 'MEMO'],
    ['!SPL', 'SPLID', 'TRNSTYPE', 'DATE', 'ACCNT', 'NAME', 'AMOUNT', 'MEMO'],
    ['!ENDTRNS'],
    ...all.flatMap(({ type, date, name, number, postings: [own, ...splits] }) => {
      const fields = ([account, amount]: Posting) => ['', type, iifDate(date) || iifDate(today), account, name, twoDecimals(amount)];
      return [
        ['TRNS', ...fields(own), number, own[2]],
        ...splits.filter(([, amount]) => amount !== 0).map(split => ['SPL', ...fields(split), split[2]]),
        ['ENDTRNS'],
      ];
    }),
  ]);

const projectMemo = (record: Claim | Bill) => `Project: ${record.project_name || '—'}`;

function invoice(claim: Claim): Transaction {
  const { subtotal, tax, total, holdback } = claimAmounts(claim);
  return {
    type: 'INVOICE',
    date: claim.invoice_date,
    name: claim.client_name,
    number: claim.claim_number,
    postings: [
      ['Accounts Receivable', total, projectMemo(claim)],
      ['Construction Revenue', -subtotal, projectMemo(claim)],
      ['HST/GST Payable', -tax, ''],
      ['Holdback Receivable', holdback, 'Statutory holdback'],
      ['Accounts Receivable', -holdback, 'Holdback offset'],
    ],
  };
}

function vendorBill(bill: Bill): Transaction {
  const { subtotal, tax, total } = billAmounts(bill);
  return {
    type: 'BILL',
    date: bill.invoice_date,
    name: bill.vendor_name,
    number: bill.invoice_number,
    postings: [
      ['Accounts Payable', -total, projectMemo(bill)],
      [expenseAccountFor(bill).quickBooks, subtotal, projectMemo(bill)],
      ['HST/GST Recoverable', tax, ''],
    ],
  };
}

export const quickBooksInvoices = (claims: readonly Claim[], today: string): string => transactions(claims.map(invoice), today);
export const quickBooksBills = (bills: readonly Bill[], today: string): string => transactions(bills.map(vendorBill), today);
