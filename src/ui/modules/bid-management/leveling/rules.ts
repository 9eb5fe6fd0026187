import type { LeveledBids, LevelingBidder } from '../../../../contract/bids.ts';
import { addMoney, sumMoney } from '../../../../rules/values/money.ts';
import { parseQuoteText } from './quotes.ts';

export type LeveledRow = LeveledBids['rows'][number];

/** Two descriptions mean the same item when they share more than this part of their words. */
const SAME_ITEM = 0.45;

type Words = ReadonlySet<string>;

const wordsOf = (text: string): Words => new Set(text.toLowerCase().match(/\w{3,}/g));

/** The words that two descriptions share, as a part of all their words. */
function wordOverlap(a: Words, b: Words): number {
  let shared = 0;
  for (const word of a) if (b.has(word)) shared++;
  return shared / (a.size + b.size - shared);
}

/** The rows by their words and by how many words they have, so that an item need not be compared with every row. */
function rowIndex() {
  const rowWords: Words[] = [];
  const byWord = new Map<string, { total: number; bySize: Map<number, number[]> }>();
  return {
    add(words: Words): number {
      const row = rowWords.push(words) - 1;
      for (const word of words) {
        const entry = byWord.get(word) ?? { total: 0, bySize: new Map<number, number[]>() };
        const rows = entry.bySize.get(words.size) ?? [];
        rows.push(row);
        entry.bySize.set(words.size, rows);
        entry.total++;
        byWord.set(word, entry);
      }
      return row;
    },
    /** The row of highest overlap, of equal ones the earlier; none when no row is the same item. */
    closest(words: Words): number | undefined {
      let closest: number | undefined;
      let highest = SAME_ITEM;
      const rarestFirst = [...words].flatMap(word => byWord.get(word) ?? []).sort((a, b) => a.total - b.total);
      for (const [searched, { bySize }] of rarestFirst.entries()) {
        for (const [size, rows] of bySize) {
          // A row not met so far can share only the remaining words. This spares the long lists of "supply" and "install".
          const sharedAtMost = Math.min(size, rarestFirst.length - searched);
          if (sharedAtMost / (words.size + size - sharedAtMost) < highest) continue;
          for (const row of rows) {
            const overlap = wordOverlap(words, rowWords[row]!);
            if (overlap > highest || (overlap === highest && closest !== undefined && row < closest)) [closest, highest] = [row, overlap];
          }
        }
      }
      return closest;
    },
  };
}

/** Lines up like items. Every item belongs to exactly one row, so that a bidder's total is the sum of its quote. */
function levelQuoteItems(bidders: LeveledBids['bidders']): LeveledRow[] {
  const items = bidders.flatMap(({ id, items }) => items.map(item => ({ ...item, bidder: id, words: wordsOf(item.desc) })));
  const index = rowIndex();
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
