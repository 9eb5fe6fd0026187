import type { LeveledBids, LevelingBidder } from '../../../../contract/bids.ts';
import { addMoney, sumMoney } from '../../../../rules/values/money.ts';
import { parseQuoteText } from './quotes.ts';
import { rowIndex } from './row-index.ts';

export type LeveledRow = LeveledBids['rows'][number];

/** Lines up like items. Every item belongs to exactly one row, so that a bidder's total is the sum of its quote. */
function levelQuoteItems(bidders: LeveledBids['bidders']): LeveledRow[] {
  const index = rowIndex();
  const items = bidders.flatMap(({ id, items }) =>
    items.map(({ desc, amount }) => ({ desc, amount, bidder: id, words: index.wordsOf(desc) })),
  );
  const noBids = Object.fromEntries(bidders.map(({ id }) => [id, null]));
  const rows: LeveledRow[] = [];
  const startedRows = items.map(({ desc, words }) => {
    if (index.closest(words) !== undefined) return undefined;
    rows.push({ desc, bids: { ...noBids } });
    return index.add(words);
  });
  // Placed only when all rows exist: a later row may fit an item better than the one that it first met.
  for (const [position, { bidder, amount, words }] of items.entries()) {
    if (amount === null) continue;
    const { bids } = rows[startedRows[position] ?? index.closest(words)!]!;
    bids[bidder] = addMoney(bids[bidder], amount);
  }
  return rows;
}

/** None when no quote holds a line item. */
export function levelBids(sheet: readonly LevelingBidder[]): LeveledBids | undefined {
  const bidders = sheet.map(bidder => ({ ...bidder, ...parseQuoteText(bidder.rawText) }));
  const rows = levelQuoteItems(bidders);
  return rows.length > 0 ? { bidders, rows } : undefined;
}

const amountsOf = (row: LeveledRow) => Object.values(row.bids).filter(amount => amount !== null);

/** A row's only price is not marked as the lowest. */
export function isLowestInRow(row: LeveledRow, bidder: number): boolean {
  const amounts = amountsOf(row);
  return amounts.length > 1 && row.bids[bidder] === Math.min(...amounts);
}

export function bidderTotals({ bidders, rows }: LeveledBids): { total: number; low: boolean }[] {
  const totals = bidders.map(({ id }) => sumMoney(rows.map(row => row.bids[id])));
  const lowest = Math.min(...totals.filter(total => total > 0));
  return totals.map(total => ({ total, low: bidders.length > 1 && total === lowest }));
}

/** Rows without any amount come last. */
export function sortedByLowBid<Row extends LeveledRow>(rows: readonly Row[]): Row[] {
  const lowest = (row: Row) => Math.min(Number.MAX_VALUE, ...amountsOf(row));
  return rows.toSorted((a, b) => lowest(a) - lowest(b));
}
