import { choices } from '../../kit/data/choices.ts';

export const BOND_TYPES = choices(['Performance', 'Labour & Material', 'Bid', 'Maintenance', 'Other'], 'blue');

export const BOND_STATUSES = choices({ Active: 'green', Expired: 'red', Released: 'gray', Called: 'gray', Pending: 'gray' });

export const WSIB_CLEARANCE_PORTAL = 'https://www.wsib.ca/en/clearances';
