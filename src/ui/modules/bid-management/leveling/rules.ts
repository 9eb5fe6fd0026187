import type { LeveledBids, LevelingBidder } from '../../../../contract/bids.ts';
import { addMoney, sumMoney } from '../../../../rules/values/money.ts';
import { parseQuoteText } from './quotes.ts';

export type LeveledRow = LeveledBids['rows'][number];

/** Two descriptions mean the same item when they share more than this part of their words. */
const SAME_ITEM = 0.45;

const wordsOf = (text: string): string[] => [...new Set(text.toLowerCase().match(/\w{3,}/g))];

/** Finds the row whose description shares the most words with an item, looking only at rows that share any. */
function rowIndex(capacity: number) {
  const rowsByWord = new Map<string, number[]>();
  const wordCounts: number[] = [];
  const sharedWords = new Uint32Array(capacity);
  return {
    add(words: readonly string[]): number {
      const row = wordCounts.push(words.length) - 1;
      for (const word of words) {
        const rows = rowsByWord.get(word);
        if (rows) rows.push(row);
        else rowsByWord.set(word, [row]);
      }
      return row;
    },
    /** The overlap is the shared words over all words of the two; of equal rows the earlier wins. */
    closest(words: readonly string[]): number | undefined {
      const candidates: number[] = [];
      for (const word of words) {
        for (const row of rowsByWord.get(word) ?? []) if (sharedWords[row]!++ === 0) candidates.push(row);
      }
      let closest: number | undefined;
      let highest = SAME_ITEM;
      for (const row of candidates) {
        const shared = sharedWords[row]!;
        sharedWords[row] = 0;
        const overlap = shared / (words.length + wordCounts[row]! - shared);
        if (overlap > highest || (overlap === highest && closest !== undefined && row < closest)) {
          closest = row;
          highest = overlap;
        }
      }
      return closest;
    },
  };
}

/** Lines up like items. Every item belongs to exactly one row, so that a bidder's total is the sum of its quote. */
function levelQuoteItems(bidders: LeveledBids['bidders']): LeveledRow[] {
  const items = bidders.flatMap(({ id, items }) => items.map(item => ({ ...item, bidder: id, words: wordsOf(item.desc) })));
  const index = rowIndex(items.length);
  const rows: LeveledRow[] = [];
  const startedRows = items.map(({ desc, words }) => {
    if (index.closest(words) !== undefined) return undefined;
    rows.push({ desc, bids: Object.fromEntries(bidders.map(({ id }) => [id, null])) });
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
  const bidders = sheet.map(bidder => ({ ...bidder, items: parseQuoteText(bidder.rawText) }));
  const rows = levelQuoteItems(bidders);
  return rows.length > 0 ? { bidders, rows } : undefined;
}

const amountsOf = (row: LeveledRow) => Object.values(row.bids).filter(amount => amount !== null);

/** A price that stands alone in its row is not the lowest of anything. */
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
