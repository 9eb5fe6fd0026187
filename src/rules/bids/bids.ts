import { parseIsoDate } from '../values/dates.ts';
import { groupBy, num, type Stored, sumOf, trimmed, wholePercent } from '../values/values.ts';

/** Bid statistics for the tracker, its workbook, the reports and the alerts. Statuses are compared exactly. */
export interface BidFields {
  status?: Stored;
  bid_due_date?: Stored;
  bid_amount?: Stored;
  estimated_value?: Stored;
  winning_amount?: Stored;
  loss_reason?: Stored;
  winning_bidder?: Stored;
  project_type?: Stored;
  client?: Stored;
}

export const bidLossReasons = [
  'Price',
  'Schedule',
  'Scope / qualifications',
  'Relationship / incumbent',
  'Bid not compliant',
  'Project cancelled',
  'Other',
];

export const isWonBid = (bid: BidFields): boolean => bid.status === 'Won' || bid.status === 'Awarded';
const isLostBid = (bid: BidFields): boolean => bid.status === 'Lost';

export const bidValue = (bid: BidFields): number => num(bid.bid_amount) || num(bid.estimated_value);

const oneDecimal = (value: number): number => Math.round(value * 10) / 10 + 0;

/** Won bids in percent of those decided; none before the first decision. */
export function winRate(bids: readonly BidFields[]): number | null {
  const won = bids.filter(isWonBid).length;
  const decided = won + bids.filter(isLostBid).length;
  return decided > 0 ? wholePercent(won, decided) : null;
}

/** How far a bid lay above the winner's, in percent. */
export function bidGapPercent(bid: BidFields): number | null {
  const [ours, winning] = [bidValue(bid), num(bid.winning_amount)];
  return ours && winning ? oneDecimal(((ours - winning) / winning) * 100) : null;
}

/** The mean gap of the lost bids. */
export function averageBidGap(bids: readonly BidFields[]): number | null {
  const gaps = bids.filter(isLostBid).flatMap(bid => bidGapPercent(bid) ?? []);
  return gaps.length > 0 ? oneDecimal(gaps.reduce((total, gap) => total + gap, 0) / gaps.length) : null;
}

const reasonsOf = (lost: readonly BidFields[]) =>
  [...groupBy(lost, bid => trimmed(bid.loss_reason))]
    .map(([reason, bids]) => ({ reason, count: bids.length }))
    .sort((a, b) => b.count - a.count);

/** The most frequent reason for losing; the first one on a tie. */
export const topLossReason = (bids: readonly BidFields[]): { reason: string; count: number } | null =>
  reasonsOf(bids.filter(isLostBid)).find(({ reason }) => reason) ?? null;

/** "+4.2%", "-1%"; an empty text for nothing. */
export const formatSignedPercent = (value: number | null | undefined): string =>
  value === null || value === undefined ? '' : `${value > 0 ? '+' : ''}${value}%`;

function bidBucketStats(key: string, bids: readonly BidFields[]) {
  const won = bids.filter(isWonBid);
  return {
    key,
    bids: bids.length,
    won: won.length,
    lost: bids.filter(isLostBid).length,
    winRate: winRate(bids),
    wonValue: sumOf(won, bidValue),
    bidValue: sumOf(bids, bidValue),
    avgGap: averageBidGap(bids),
  };
}

export type BidBucket = ReturnType<typeof bidBucketStats>;

/** Figures of each group, the largest group first. */
const groupBids = <Bid extends BidFields>(bids: readonly Bid[], keyOf: (bid: Bid) => Stored): BidBucket[] =>
  [...groupBy(bids, bid => trimmed(keyOf(bid)) || '—')]
    .map(([key, group]) => bidBucketStats(key, group))
    .sort((a, b) => b.bids - a.bids || a.key.localeCompare(b.key));

export function bidWinLossReport(bids: readonly BidFields[]) {
  const lost = bids.filter(isLostBid);
  return {
    totals: bidBucketStats('All bids', bids),
    byTrade: groupBids(bids, bid => bid.project_type),
    byClient: groupBids(bids, bid => bid.client),
    byMonth: groupBids(bids, bid => trimmed(bid.bid_due_date).slice(0, 7)).sort((a, b) => (a.key < b.key ? -1 : 1)),
    lossReasons: reasonsOf(lost).map(({ reason, count }) => ({
      reason: reason || 'Not recorded',
      count,
      pct: wholePercent(count, lost.length),
    })),
    lostTo: groupBids(
      lost.filter(bid => trimmed(bid.winning_bidder)),
      bid => bid.winning_bidder,
    ),
  };
}

/** The bids due on each day; those without a date are left out. */
export function bidsByDueDate<Bid extends BidFields>(bids: readonly Bid[]): Map<string, Bid[]> {
  const day = (bid: Bid) => trimmed(bid.bid_due_date).slice(0, 10);
  return groupBy(
    bids.filter(bid => parseIsoDate(day(bid))),
    day,
  );
}
