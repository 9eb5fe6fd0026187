import type { BidComparison } from '../../../../contract/bids.ts';
import { sumMoney } from '../../../../rules/values/money.ts';
import { isNothing, num } from '../../../../rules/values/values.ts';

export type Comparison = Required<Pick<BidComparison, 'bidders' | 'amounts'>>;

/** These labels are part of the stored keys: changing one would hide its amounts. */
export const COMPARISON_DIVISIONS = [
  'Division 01 - General Requirements',
  'Division 02 - Existing Conditions',
  'Division 03 - Concrete',
  'Division 04 - Masonry',
  'Division 05 - Metals',
  'Division 06 - Wood & Plastics',
  'Division 07 - Thermal & Moisture',
  'Division 08 - Openings',
  'Division 09 - Finishes',
  'Division 10 - Specialties',
];

export const cellKey = (division: string, bidder: string) => `${division}__${bidder}`;

const cellKeysOf = (bidder: string) => COMPARISON_DIVISIONS.map(division => cellKey(division, bidder));

export const cellAmount = ({ amounts }: Comparison, division: string, bidder: string): number => num(amounts[cellKey(division, bidder)]);

/** Whether a bidder has any price. A credit can bring the total to 0. */
export const hasPrices = ({ amounts }: Comparison, bidder: string): boolean =>
  [bidder, ...cellKeysOf(bidder)].some(key => !isNothing(amounts[key]));

/** The sum of a bidder's divisions; while none is filled in, the total that was synced from the bidder's quote. */
export function bidderTotal({ amounts }: Comparison, bidder: string): number {
  const typed = cellKeysOf(bidder)
    .map(key => amounts[key])
    .filter(amount => !isNothing(amount));
  return typed.length > 0 ? sumMoney(typed.map(amount => num(amount))) : num(amounts[bidder]);
}

/** Zero and negative amounts are never the lowest; ties all are. */
const isLowest = (amount: number, all: number[]) => amount > 0 && all.every(other => other <= 0 || amount <= other);

export const isLowCell = (comparison: Comparison, division: string, bidder: string): boolean =>
  isLowest(
    cellAmount(comparison, division, bidder),
    comparison.bidders.map(other => cellAmount(comparison, division, other)),
  );

export const isLowTotal = (comparison: Comparison, bidder: string): boolean =>
  isLowest(
    bidderTotal(comparison, bidder),
    comparison.bidders.map(other => bidderTotal(comparison, other)),
  );

export function withoutBidder({ bidders, amounts }: Comparison, bidder: string): Comparison {
  const keys = [bidder, ...cellKeysOf(bidder)];
  return {
    bidders: bidders.filter(name => name !== bidder),
    amounts: Object.fromEntries(Object.entries(amounts).filter(([key]) => !keys.includes(key))),
  };
}
