import { expect, test } from 'vitest';
import { deadlineBands, dueBand } from './deadlines.ts';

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
