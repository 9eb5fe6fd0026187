import { expect, it } from 'vitest';
import { bidderTotal, cellKey, hasPrices, isLowCell, isLowTotal, withoutBidder } from './rules.ts';

const [concrete, metals] = ['Division 03 - Concrete', 'Division 05 - Metals'];
const comparison = {
  bidders: ['Typed', 'Credit', 'Synced', 'Silent'],
  amounts: {
    [cellKey(concrete, 'Typed')]: '100',
    Typed: 50,
    [cellKey(concrete, 'Credit')]: '100',
    [cellKey(metals, 'Credit')]: '-20.5',
    [cellKey(concrete, 'Synced')]: '',
    Synced: 90,
  },
};
const { bidders } = comparison;

it('totals the divisions, or without any the synced quote, and marks the lowest amounts above zero', () => {
  expect(bidders.map(bidder => bidderTotal(comparison, bidder))).toEqual([100, 79.5, 90, 0]);
  expect(bidders.filter(bidder => isLowTotal(comparison, bidder))).toEqual(['Credit']);
  expect(bidders.filter(bidder => isLowCell(comparison, concrete, bidder))).toEqual(['Typed', 'Credit']);
  expect(bidders.filter(bidder => isLowCell(comparison, metals, bidder))).toEqual([]);
});

it('a removed bidder leaves no amount for a later one of that name', () => {
  const rest = withoutBidder(comparison, 'Typed');
  expect(bidders.map(bidder => bidderTotal(rest, bidder))).toEqual([0, 79.5, 90, 0]);
});

it('a bidder whose credit takes up his price has prices', () => {
  const even = {
    bidders,
    amounts: { [cellKey(concrete, 'Even')]: '100', [cellKey(metals, 'Even')]: '-100', [cellKey(metals, 'Cleared')]: '' },
  };
  expect(['Even', 'Cleared'].map(bidder => hasPrices(even, bidder))).toEqual([true, false]);
});
