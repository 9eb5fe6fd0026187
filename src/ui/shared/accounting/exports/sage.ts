import { currencyCode } from '../../../kit/data/formats.ts';
import { csvFormat, dateAs, twoDecimals } from './formats.ts';
import { type Bill, billAmounts, type Claim, type Contact, claimAmounts } from './records.ts';

const sageDate = dateAs((year, month, day) => `${year}-${month}-${day}`);
const numbered = (prefix: string) => (_contact: Contact, number: number) => `${prefix}-${String(number).padStart(4, '0')}`;

const CONTACT_COLUMNS = {
  Contact: (contact: Contact) => contact.contact_name,
  'Street 1': (contact: Contact) => contact.address,
  'Street 2': '',
  City: (contact: Contact) => contact.city,
  Province: (contact: Contact) => contact.province,
  'Postal Code': (contact: Contact) => contact.postal,
  Country: 'Canada',
  'Phone 1': (contact: Contact) => contact.phone,
  Email: (contact: Contact) => contact.email,
  'Tax ID': (contact: Contact) => contact.gst_number,
};

/** Neither a vendor nor a bill keeps a flag for this column. */
const T5018 = 'No';

export const sageCustomers = csvFormat<Contact>({
  'Customer ID': numbered('CUST'),
  'Customer Name': customer => customer.name,
  ...CONTACT_COLUMNS,
  Currency: currencyCode,
  Active: 'Yes',
});

export const sageVendors = csvFormat<Contact>({
  'Vendor ID': numbered('VEND'),
  'Vendor Name': vendor => vendor.name,
  ...CONTACT_COLUMNS,
  'WSIB Account': vendor => vendor.wsib_account,
  Currency: currencyCode,
  Active: 'Yes',
  T5018,
});

export const sageSalesJournal = csvFormat<Claim>({
  'Invoice Number': claim => claim.claim_number,
  'Invoice Date': claim => sageDate(claim.invoice_date),
  'Customer Name': claim => claim.client_name,
  Project: claim => claim.project_name,
  Description: claim => `Progress claim ${claim.claim_number ?? ''}`,
  'Amount Subtotal': claim => twoDecimals(claimAmounts(claim).subtotal),
  'GST/HST': claim => twoDecimals(claimAmounts(claim).tax),
  Holdback: claim => twoDecimals(claimAmounts(claim).holdback),
  Total: claim => twoDecimals(claimAmounts(claim).total),
  Status: claim => claim.status || 'Draft',
  'Due Date': claim => sageDate(claim.due_date),
  'Payment Terms': claim => claim.payment_terms || 'Net 30',
});

export const sagePurchaseJournal = csvFormat<Bill>({
  'Vendor Invoice #': bill => bill.invoice_number,
  'Invoice Date': bill => sageDate(bill.invoice_date),
  'Vendor Name': bill => bill.vendor_name,
  Project: bill => bill.project_name,
  Description: bill => bill.description,
  Category: bill => bill.category,
  'Amount Subtotal': bill => twoDecimals(billAmounts(bill).subtotal),
  'GST/HST Recoverable': bill => twoDecimals(billAmounts(bill).tax),
  Total: bill => twoDecimals(billAmounts(bill).total),
  Status: bill => bill.status || 'Pending',
  'Due Date': bill => sageDate(bill.due_date),
  T5018,
});
