import { expect, it } from 'vitest';
import { lossSummary, remainingText, trackerFigures } from './rules.ts';

const evening = new Date(2026, 0, 15, 23, 30);

it('a bid is due for the whole of its local day', () => {
  const texts = ['2026-01-14', '2026-01-15', '2026-01-16', '2026-01-23', ''].map(date => remainingText(date, evening));
  expect(texts).toEqual(['Overdue (1d)', 'Due today', 'Due tomorrow', '8d left', '—']);
});

it('counts only unsubmitted bids as overdue, and open ones at their submitted price', () => {
  const lost = { status: 'Lost', estimated_value: 105_000, winning_amount: 100_000, loss_reason: 'Price' };
  const figures = trackerFigures(
    [
      { status: 'Active', bid_due_date: '2026-01-14', estimated_value: 1_000 },
      { status: 'Submitted', bid_due_date: '2026-01-14', estimated_value: 900, bid_amount: 200 },
      { status: 'On Hold', estimated_value: 50_000 },
      { status: 'Won' },
      { status: 'Awarded' },
      lost,
    ],
    evening,
  );
  expect(figures.map(({ value }) => value)).toEqual([6, 1, 1, 2, '67%', '$1,200']);
  expect(figures[4]!.sub).toBe('Top loss: Price · avg +5% vs winner');
  expect([lost, { ...lost, winning_bidder: 'Northgate' }, { ...lost, status: 'Active' }].map(lossSummary)).toEqual([
    '+5% · Price',
    'to Northgate · +5%',
    '',
  ]);
});
