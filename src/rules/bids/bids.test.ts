import { expect, test } from 'vitest';
import { averageBidGap, bidGapPercent, bidsByDueDate, bidWinLossReport, formatSignedPercent, topLossReason, winRate } from './bids.ts';

const bids = [
  { status: 'Won', bid_amount: 100, client: 'Acme ', project_type: 'Roofing', bid_due_date: '2026-02-10' },
  { status: 'Awarded', estimated_value: 50, client: 'Acme', bid_due_date: '2026-01-05' },
  { status: 'Won', bid_amount: 10, client: 'Beta', bid_due_date: 'soon' },
  { status: 'Lost', bid_amount: 110_000, winning_amount: 100_000, winning_bidder: 'Rival', loss_reason: 'Price', client: 'Beta' },
  { status: 'Active', bid_amount: 5, client: 'Acme' },
];

test('win rate and gaps to the winner', () => {
  expect(winRate(bids)).toBe(75);
  expect(winRate([{ status: 'Active' }, { status: 'won' }])).toBeNull();
  // 57.5 %, which floating point would bring just below the half.
  expect(winRate(Array.from({ length: 40 }, (_, index) => ({ status: index < 23 ? 'Won' : 'Lost' })))).toBe(58);
  expect(bidGapPercent({ bid_amount: 110_000, winning_amount: 100_000 })).toBe(10);
  expect(bidGapPercent({ bid_amount: 99_449, winning_amount: 100_000 })).toBe(-0.6);
  expect(bidGapPercent({ bid_amount: 110_000, winning_amount: 0 })).toBeNull();
  expect(averageBidGap([...bids, { status: 'Lost', bid_amount: 105, winning_amount: 100 }, { status: 'Lost' }])).toBe(7.5);
  expect([4.2, -1, 0, null].map(formatSignedPercent)).toEqual(['+4.2%', '-1%', '0%', '']);
});

test('the most frequent reason for losing, the first one on a tie', () => {
  const lost = (loss_reason: string) => ({ status: 'Lost', loss_reason });
  expect(topLossReason([lost(''), lost(''), lost('Schedule'), lost('Price'), lost('Price'), lost('Schedule')])).toEqual({
    reason: 'Schedule',
    count: 2,
  });
  expect(topLossReason([lost('')])).toBeNull();
});

test('the report of wins and losses', () => {
  const report = bidWinLossReport(bids);
  expect(report.totals).toMatchObject({ bids: 5, won: 3, lost: 1, winRate: 75, wonValue: 160, bidValue: 110_165, avgGap: 10 });
  expect(report.byClient.map(({ key, bids: count }) => [key, count])).toEqual([
    ['Acme', 3],
    ['Beta', 2],
  ]);
  expect(report.byMonth.map(({ key }) => key)).toEqual(['2026-01', '2026-02', 'soon', '—']);
  expect(report.lossReasons).toEqual([{ reason: 'Price', count: 1, pct: 100 }]);
  expect(report.lostTo).toMatchObject([{ key: 'Rival', lost: 1 }]);
});

test('the days on which bids are due', () => {
  expect([...bidsByDueDate(bids).keys()]).toEqual(['2026-02-10', '2026-01-05']);
});
