import { expect, it } from 'vitest';
import { toIsoDate } from '../values/dates.ts';
import { sumOf } from '../values/values.ts';
import { type AssetFields, computeDepreciation, depreciationEntries, isDueForPosting } from './depreciation.ts';

const lift = { id: 7, name: 'Boom Lift', status: 'Active', purchase_date: '2023-03-15', purchase_cost: 45_000, salvage_value: 5000 };
const worn = { purchase_cost: 10_000, salvage_value: 6000, declining_rate: 0.3 };
const straight = { depreciation_method: 'straight-line' };

it.each<[string, AssetFields, string, monthly: number, accumulated: number, book: number, due: boolean]>([
  ['declining balance, by the defaults', {}, '2025-06-10', 480, 17_640, 27_360, true],
  ['straight line', straight, '2025-06-10', 666.67, 18_000, 27_000, true],
  ['bought on the last day of last month', { ...straight, purchase_date: '2024-01-31' }, '2024-02-01', 666.67, 666.67, 44_333.33, true],
  ['bought later', { purchase_date: '2026-01-01' }, '2025-06-10', 750, 0, 45_000, false],
  ['at its salvage value within a year', worn, '2025-02-01', 175, 4000, 6000, false],
  ['at its salvage value after whole years', worn, '2026-03-01', 0, 4000, 6000, false],
  [
    'straight line past its life',
    { ...straight, purchase_cost: 5100.1, salvage_value: 0.3, useful_life_months: 7 },
    '2025-06-10',
    728.54,
    5099.8,
    0.3,
    false,
  ],
  ['units of production', { depreciation_method: 'units-of-production' }, '2025-06-10', 0, 0, 45_000, false],
  ['idle', { status: 'Idle' }, '2025-06-10', 480, 17_640, 27_360, false],
])('%s', (_name, fields, today, monthly, accumulated, book, due) => {
  const asset = { ...lift, ...fields };
  expect(computeDepreciation(asset, today)).toMatchObject({
    monthlyRate: expect.closeTo(monthly),
    totalDepreciation: expect.closeTo(accumulated),
    bookValue: expect.closeTo(book),
  });
  expect(isDueForPosting(asset, today)).toBe(due);
});

it.each<[string, AssetFields]>([
  ['declining balance that outlasts its life', {}],
  ['declining balance that reaches its salvage value', worn],
  ['straight line', straight],
])('posts no more over the years than the register writes off: %s', (_name, fields) => {
  const asset = { ...lift, ...fields };
  const months = Array.from({ length: 120 }, (_, index) => toIsoDate(new Date(2023, index, 20)));
  const posted = sumOf(months, day => (isDueForPosting(asset, day) ? depreciationEntries(asset, day).journal.amount : 0));
  // Each month is rounded to the cent.
  expect(posted).toBeCloseTo(computeDepreciation(asset, '2033-01-01').totalDepreciation, 0);
});

it('builds the journal and cost entries of a month', () => {
  const { journal, cost } = depreciationEntries({ ...lift, cca_class: '43', declining_rate: 0.3, category: 'Vehicle' }, '2025-06-10');
  expect(journal).toMatchObject({
    reference: 'DEPR-2025-06-7',
    description: 'Monthly depreciation — Boom Lift (CCA Cl.43)',
    amount: 551.25,
    notes: 'Auto-posted for 2025-06. Method: declining-balance, Rate: 30%, Book Value: $20,396.25',
  });
  expect(cost).toMatchObject({ amount: 551.25, scope: 'Vehicles & Equipment' });
});
