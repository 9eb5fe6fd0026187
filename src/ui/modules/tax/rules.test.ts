import { expect, it } from 'vitest';
import { CANADA, UNITED_STATES } from './rules.ts';

it.each([
  ['ON', CANADA, { 'HST (13%)': 13_000 }, 13_000],
  ['QC', CANADA, { 'GST (5%)': 5000, 'QST (9.975%)': 9975 }, 14_975],
  ['TX', UNITED_STATES, { 'Texas Sales Tax (6.25%) — Materials': 6250 }, 6250],
  ['OR', UNITED_STATES, {}, 0],
])('breaks the tax on 100,000 down in %s', (code, market, amounts, tax) => {
  const { parts, total } = market.taxOn(100_000, code);
  expect([Object.fromEntries(parts.map(part => [part.label, part.amount])), total]).toEqual([amounts, tax]);
});
