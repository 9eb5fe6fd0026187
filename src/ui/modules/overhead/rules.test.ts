import { expect, it } from 'vitest';
import { cappedAllocation } from './rules.ts';

const fixed = { id: 1, name: 'Yard', basis: 'fixed_per_period', amount: 20_000 };
const earlier = [{ pool_id: 1, period: '2025-Q1', allocation_amount: 20_000 }];

it.each([
  [{ basis: 'percent_of_direct', rate: 12.5 }, '2025', { amount: 15 }],
  [{ basis: 'rate_per_hour', rate: 45 }, '2025', { amount: 5400 }],
  [fixed, '2025', { amount: 20_000 }],
  [fixed, '2025-Q1', { amount: 0, refusal: 'Pool "Yard" for 2025-Q1 is fully allocated (20000/20000) — no room for new allocation' }],
  [
    { ...fixed, amount: 25_000 },
    '2025-Q1',
    { amount: 5000, notice: 'Capped at remaining pool budget 5000 (full draw would have been 25000)' },
  ],
])('allocates from %o for %s', (pool, period, expected) => {
  expect(cappedAllocation(pool, { period, direct_cost_base: 120 }, earlier)).toEqual(expected);
});
