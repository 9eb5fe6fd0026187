import { expect, test } from 'vitest';
import { deadlineBands, dueBand, lienExpiryFromSp, promptPaymentDueDate } from './deadlines.ts';

const today = '2026-03-01';

// The state on the day before today, today, and 1, 29, 30, 31 and 90 days ahead.
test.each([
  ['papers', 'past soon soon soon soon later later'],
  ['cover', 'past soon soon soon later later later'],
  ['safetySheets', 'past past soon soon soon later later'],
  ['warranties', 'past soon soon soon soon soon soon'],
  ['liens', 'past soon soon later later later later'],
] as const)('%s', (kind, states) => {
  const days = ['2026-02-28', today, '2026-03-02', '2026-03-30', '2026-03-31', '2026-04-01', '2026-05-30'];
  expect(days.map(day => dueBand(day, today, deadlineBands[kind])).join(' ')).toBe(states);
});

test('no date, no state', () => expect(dueBand('', today, deadlineBands.papers)).toBeNull());

test.each([
  ['2025-01-31', '2025-02-28', '2025-04-08'],
  ['2024-02-01', '2024-02-29', '2024-04-08'],
  ['2025-03-01', '2025-03-29', '2025-05-07'],
  ['2025-12-20', '2026-01-17', '2026-02-25'],
  ['', null, null],
])('from %s a bill is due on %s, and liens expire on %s', (date, due, expiry) => {
  expect(promptPaymentDueDate(date)).toBe(due);
  expect(lienExpiryFromSp(date)).toBe(expiry);
});
