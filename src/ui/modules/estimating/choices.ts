import { choices } from '../../kit/index.ts';

/** "Awarded" and "Contract" are set by their operations and never offered. */
export const ESTIMATE_STATUSES = choices({
  Draft: 'gray',
  Submitted: 'blue',
  'Under Review': 'yellow',
  Approved: 'green',
  Rejected: 'red',
});

export const OH_MODES = choices({ pct: '% of Subtotal', component: 'Component-Based' });

export const BID_OUTCOMES = choices({
  won: ['Won', 'green'],
  lost: ['Lost', 'red'],
  withdrawn: ['Withdrawn', 'gray'],
  cancelled: ['Cancelled', 'gray'],
});
