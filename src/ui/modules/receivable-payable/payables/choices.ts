import { choices } from '../../../kit/data/choices.ts';

export const AP_INVOICE_STATUSES = choices({
  pending: ['Pending', 'yellow'],
  approved: ['Approved', 'blue'],
  paid: ['Paid', 'green'],
  disputed: ['Disputed', 'red'],
  cancelled: ['Cancelled', 'gray'],
});

export const AP_CATEGORIES = choices(['Labour', 'Material', 'Equipment', 'Subcontract', 'Overhead', 'Other']);
