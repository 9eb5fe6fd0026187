import { expect, it } from 'vitest';
import { incidentFigures } from './rules.ts';

const nearMiss = { incident_type: 'Near Miss', date: '2026-04-09' };
const injury = (date: string) => ({ incident_type: 'Lost Time', date });

it.each([
  [[nearMiss], [1, 0, 1, '—']],
  [[injury('2026-04-09')], [1, 1, 0, 0]],
  [
    [injury('2026-03-01'), injury('2026-04-08'), injury(''), nearMiss],
    [4, 3, 1, 1],
  ],
])('the days without an incident count from the latest injury', (incidents, figures) => {
  expect(incidentFigures(incidents, new Date(2026, 3, 9, 23, 30)).map(({ value }) => value)).toEqual(figures);
});
