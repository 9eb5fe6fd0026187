import { expect, it } from 'vitest';
import { byUrgency, isDeficiencyOverdue, warrantyFor } from './rules.ts';

const today = new Date(2026, 3, 9, 23, 30);

it('overdue items come first, and a verified one is never overdue', () => {
  const items = [
    { id: 1, status: 'Open', due_date: '' },
    { id: 2, status: 'Open', due_date: '2026-04-09' },
    { id: 3, status: 'Verified', due_date: '2026-01-01' },
    { id: 4, status: 'Corrected', due_date: '2026-04-08' },
  ];
  expect(items.filter(item => isDeficiencyOverdue(item, today))).toMatchObject([{ id: 4 }]);
  expect(items.toSorted((a, b) => byUrgency(a, b, today)).map(({ id }) => id)).toEqual([4, 3, 2, 1]);
});

it.each([
  ['2024-02-29', '2024-02-29', '2025-03-01'],
  ['', '2026-04-09', '2027-04-09'],
])('an item closed on "%s" is warranted from %s to %s', (completed_date, start_date, end_date) => {
  expect(warrantyFor({ id: 7, completed_date }, today)).toMatchObject({ start_date, end_date, notes: 'Auto-created from deficiency #7' });
});
