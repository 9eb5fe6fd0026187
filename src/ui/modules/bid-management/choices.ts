import { CONTRACT_TYPES } from '../../../data/contracts/contract-types.ts';
import { COMPANY_TRADES } from '../../../data/trades.ts';
import { formatWholeDollars } from '../../../rules/values/money.ts';
import { choices } from '../../kit/data/choices.ts';

/** Bids are shown in whole Canadian dollars, whatever the company's currency. */
export const bidMoney = (value: unknown): string => formatWholeDollars(value, 'nothing');

/** "Awarded" is written by "Mark as Won" alone and is not offered. */
export const BID_STATUSES = choices({
  Active: 'blue',
  Submitted: 'indigo',
  Won: 'green',
  Lost: 'red',
  Withdrawn: 'gray',
  'On Hold': 'yellow',
});

/** The bid form and the qualification statement are documents of a tender, not ways of tendering. */
export const BID_TENDER_TYPES = choices(
  CONTRACT_TYPES.filter(({ group, code }) => group === 'Tender & Procurement' && code !== 'CCDC 10' && code !== 'CCDC 11').map(
    ({ name }) => name,
  ),
);

export const BID_PROJECT_TYPES = [
  'General',
  'ICI',
  'Residential',
  'Residential Renovation',
  'Commercial',
  'Institutional',
  'Industrial',
  'Infrastructure / Civil',
  'Landscaping',
  ...COMPANY_TRADES,
];

export const EMPTY_BID = {
  client: '',
  status: 'Active',
  addenda_count: 0,
  estimated_value: null,
  project_type: 'General',
  tender_type: 'Invited / Selective Tender',
};

/** Inviting bidders sets "Out for Quote", which is not offered. */
export const PACKAGE_STATUSES = choices({ Draft: 'gray', Issued: 'blue', Closed: 'orange', Awarded: 'green' });

export const BIDDER_STATUSES = choices({ Approved: 'green', Pending: 'yellow', Inactive: 'gray' });
