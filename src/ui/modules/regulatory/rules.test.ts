import { expect, it } from 'vitest';
import type { Row } from '../../../schema/tables.ts';
import { expiryText, expiryTone, permitFigures, permitTint } from './rules.ts';

const today = new Date(2026, 3, 9, 23, 30);
const permit = (expiry_date: string | null, status = 'Active') => ({ expiry_date, status }) as Row<'permits'>;

it.each([
  ['2026-04-08', 'Active', 'red', 'red', '2026-04-08', 1],
  ['2026-04-09', 'Active', 'yellow', 'yellow', '2026-04-09 (0d)', 1],
  ['2026-05-08', 'Active', 'yellow', 'yellow', '2026-05-08 (29d)', 1],
  ['2026-05-09', 'Active', undefined, undefined, '2026-05-09', 0],
  ['2026-04-08', 'Expired', 'red', 'red', '2026-04-08', 1],
  ['2026-04-01', 'Closed', 'red', undefined, '2026-04-01', 0],
  [null, 'Active', undefined, undefined, '—', 0],
])('a permit that expires %s and is %s', (date, status, tone, tint, text, counted) => {
  const one = permit(date, status);
  expect([expiryTone(one, today), permitTint(one, today), expiryText(one, today)]).toEqual([tone, tint, text]);
  expect(permitFigures([one], today)[2]!.value).toBe(counted);
});
