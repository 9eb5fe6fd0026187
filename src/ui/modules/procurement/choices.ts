import { MASTERFORMAT_DIVISIONS } from '../../../data/masterformat.ts';
import { choices, option } from '../../kit/data/choices.ts';

export const divisionOptions = () => MASTERFORMAT_DIVISIONS.map(({ id, name }) => option(id, `${id} – ${name}`));

export const PO_STATUSES = choices({
  draft: ['Draft', 'gray'],
  approved: ['Approved', 'blue'],
  issued: ['Issued', 'cyan'],
  partial: ['Partial', 'yellow'],
  received: ['Received', 'green'],
  closed: ['Closed', 'gray'],
});

export const PROCUREMENT_STATUSES = choices({
  Pending: 'yellow',
  Ordered: 'blue',
  Shipped: 'indigo',
  Received: 'green',
  Cancelled: 'gray',
});

export const PROCUREMENT_UNITS = choices([
  'EA',
  'LF',
  'SF',
  'SY',
  'CY',
  'TN',
  'LB',
  'KG',
  'M',
  'M2',
  'M3',
  'LS',
  'HR',
  'BOX',
  'ROLL',
  'PKG',
]);

export const REQUISITION_STATUSES = choices({
  pending: ['Pending', 'yellow'],
  reviewing: ['Reviewing', 'indigo'],
  approved: ['Approved', 'blue'],
  ordered: ['Ordered', 'purple'],
  received: ['Received', 'green'],
  cancelled: ['Cancelled', 'gray'],
});

export const REQUISITION_UNITS = choices([
  'ea',
  'sf',
  'lf',
  'sy',
  'cy',
  'ton',
  'kg',
  'm²',
  'm',
  'L',
  'bag',
  'roll',
  'sheet',
  'box',
  'pcs',
  'set',
]);

export const MATCH_VERDICTS = choices({
  matched: ['Matched', 'green'],
  discrepancy: ['Discrepancy', 'red'],
  uninvoiced: ['Uninvoiced', 'gray'],
  unpaid: ['Unpaid', 'yellow'],
});
