import type { LeveledBids, LevelingBidder } from '../../../../contract/bids.ts';
import { addMoney, sumMoney } from '../../../../rules/values/money.ts';
import { parseQuoteText } from './quotes.ts';

export type LeveledRow = LeveledBids['rows'][number];

/** Two descriptions mean the same item when they share more than this part of their words. */
const SAME_ITEM = 0.45;

type Words = ReadonlySet<string>;

const wordsOf = (text: string): Words => new Set(text.toLowerCase().match(/\w{3,}/g));

/** The words that two descriptions share, as a part of all their words. */
const wordOverlap = (shared: number, countA: number, countB: number) => shared / (countA + countB - shared);

/** The rows by their words, so that an item need not be compared with every row. */
function rowIndex(capacity: number) {
  const rowWords: Words[] = [];
  const wordCounts = new Uint32Array(capacity);
  const rareMatches = new Uint32Array(capacity);
  const rowsByWord = new Map<string, number[]>();
  const rowsWith = (word: string) => rowsByWord.get(word) ?? [];
  return {
    add(words: Words): number {
      const row = rowWords.push(words) - 1;
      wordCounts[row] = words.size;
      for (const word of words) {
        const rows = rowsWith(word);
        rows.push(row);
        rowsByWord.set(word, rows);
      }
      return row;
    },
    /** The row of highest overlap, of equal ones the earlier; none when no row is the same item. */
    closest(words: Words): number | undefined {
      // The commonest words ("supply", "install") are too few to make a match by themselves, so their long lists are not searched.
      const rare = [...words].sort((a, b) => rowsWith(b).length - rowsWith(a).length);
      const common = rare.splice(0, Math.floor(rare.length * SAME_ITEM));
      const candidates: number[] = [];
      for (const word of rare) for (const row of rowsWith(word)) if (rareMatches[row]!++ === 0) candidates.push(row);

      let closest: number | undefined;
      let highest = SAME_ITEM;
      for (const row of candidates) {
        let shared = rareMatches[row]!;
        rareMatches[row] = 0;
        if (wordOverlap(shared + common.length, words.size, wordCounts[row]!) < highest) continue;
        for (const word of common) if (rowWords[row]!.has(word)) shared++;
        const overlap = wordOverlap(shared, words.size, wordCounts[row]!);
        if (overlap > highest || (overlap === highest && closest !== undefined && row < closest)) [closest, highest] = [row, overlap];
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
