import { choices } from '../../kit/index.ts';

export const PERMIT_TYPES = choices(['Building', 'Electrical', 'Plumbing', 'HVAC', 'Fire', 'Demolition', 'Environmental', 'Other'], 'blue');
export const PERMIT_STATUSES = choices({
  Pending: 'yellow',
  Active: 'green',
  Expired: 'red',
  Suspended: 'orange',
  Revoked: 'red',
  Closed: 'gray',
});

export const INSPECTION_TYPES = choices(['Rough-in', 'Pre-pour', 'Framing', 'Insulation', 'Final', 'Special'], 'blue');
export const INSPECTION_RESULTS = choices({ Pass: 'green', Fail: 'red', Conditional: 'yellow', 'Not Inspected': 'gray' });
