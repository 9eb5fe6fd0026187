import { isLiveCommitment } from '../../../../rules/values/statuses.ts';
import { normalized } from '../../../../rules/values/values.ts';
import type { Row } from '../../../../schema/tables.ts';
import type { Cell } from '../../../kit/data/cell.ts';
import { csvFormat, dateAs, twoDecimals } from './formats.ts';
import type { Contact } from './records.ts';

type Text = string | null | undefined;

const usDate = dateAs((year, month, day) => `${month}/${day}/${year}`);
const procoreDate = (date: Text) => usDate(date) || date;

export const procoreCompanies = csvFormat<Contact>({
  'Company Name': company => company.name,
  Trade: '',
  'Business Phone': company => company.phone,
  Email: company => company.email,
  Website: '',
  'Address 1': company => company.address,
  City: company => company.city,
  'Province/State': company => company.province,
  'Postal/ZIP': '',
  'License #': '',
  'WSIB / Insurance': company => company.wsib_account,
  Notes: company => company.notes,
});

interface Commitment {
  number: Cell;
  title: Text;
  vendor: Text;
  status: Text;
  start: Text;
  end: Text;
  amount: Cell;
  description: Text;
}

type Subcontract = Partial<Row<'subcontractors'>> & { vendor_name?: Text };
type Order = Partial<Row<'purchase_orders'>>;

const fromSubcontract = (sub: Subcontract): Commitment => ({
  number: sub.id,
  title: sub.trade,
  vendor: sub.vendor_name || sub.company_name,
  status: sub.status,
  start: sub.contract_start,
  end: sub.contract_end,
  amount: sub.contract_value,
  description: sub.notes,
});

const fromOrder = (order: Order): Commitment => ({
  number: order.po_number || order.id,
  title: order.scope || order.description,
  vendor: order.vendor_name,
  status: order.status,
  start: order.issue_date,
  end: order.delivery_date,
  amount: order.amount,
  description: order.scope || order.notes,
});

/** The subcontracts and purchase orders that bind the company: no drafts, nothing cancelled. */
export const exportedCommitments = (subcontracts: readonly Subcontract[], orders: readonly Order[]): Commitment[] => [
  ...subcontracts.filter(sub => isLiveCommitment(sub, 'subcontract')).map(fromSubcontract),
  ...orders.filter(order => isLiveCommitment(order, 'order')).map(fromOrder),
];

export const procoreCommitments = csvFormat<Commitment>({
  'Contract Number': commitment => commitment.number,
  Title: commitment => commitment.title,
  Vendor: commitment => commitment.vendor,
  Status: commitment => commitment.status || 'Pending Signature',
  'Contract Date': commitment => procoreDate(commitment.start),
  'Executed Date': '',
  'Completion Date': commitment => procoreDate(commitment.end),
  'Contract Amount': commitment => twoDecimals(commitment.amount),
  Description: commitment => commitment.description,
});

const SUBMITTAL_STATUSES = new Map([
  ['', 'Open'],
  ['pending', 'Open'],
  ['submitted', 'Submitted'],
  ['approved', 'Approved'],
  ['rejected', 'Revise and Resubmit'],
  ['returned', 'Approved as Noted'],
  ['closed', 'Closed'],
]);

export const procoreSubmittals = csvFormat<Partial<Row<'submittals'>>>({
  'Submittal #': submittal => submittal.submittal_number || submittal.id,
  Title: submittal => submittal.description,
  'Spec Section': submittal => submittal.spec_section,
  Type: submittal => submittal.type || 'Submittal',
  Status: submittal => SUBMITTAL_STATUSES.get(normalized(submittal.status)) ?? submittal.status,
  Revision: submittal => submittal.revision || '0',
  'Due Date': submittal => procoreDate(submittal.required_date),
  'Received Date': submittal => procoreDate(submittal.submitted_date),
  'Submitted By': submittal => submittal.submitted_by,
  'Responsible Contractor': '',
  Description: submittal => submittal.notes,
});
