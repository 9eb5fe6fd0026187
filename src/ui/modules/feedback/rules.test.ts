import { expect, it } from 'vitest';
import { npsTone, readFeedback } from './rules.ts';

const details = { category: 'bug', message: 'Totals flicker', module: 'estimating', appVersion: '1.0.0', nps: 0 };
const read = { category: 'bug', message: 'Totals flicker', footer: ['estimating', 'v1.0.0', 'NPS: 0/10'] };
const unreadable = { category: 'other', message: '', footer: [] };

it.each([
  [details, read],
  [JSON.stringify(details), read],
  ['{broken', unreadable],
  [{ message: { html: 1 } }, unreadable],
])('reads the details %j', (given, expected) => {
  expect(readFeedback({ feedback: [{ created_at: '2026-04-09', details: given }] })).toMatchObject([expected]);
});

it('tints the survey average', () => {
  expect([8, 7.9, 6, 5.9, 0, null].map(npsTone)).toEqual(['green', 'yellow', 'yellow', 'red', 'red', 'gray']);
});
