import { choices } from '../../kit/index.ts';

export const CHANGE_ORDER_REASONS = choices(['Owner Directed', 'Design Error', 'Site Condition', 'Regulatory', 'Unforeseen', 'Other']);

export const CHANGE_ORDER_STATUSES = choices({
  draft: ['Draft', 'gray'],
  pending: ['Pending', 'yellow'],
  submitted: ['Submitted', 'indigo'],
  approved: ['Approved', 'green'],
  rejected: ['Rejected', 'red'],
  'on hold': ['On hold', 'orange'],
});

export const CHANGE_ORDER_TYPES = choices(['Addition', 'Deduction', 'Substitution', 'Allowance', 'Other']);
