import { describe, expect, it } from 'vitest';
import { computeFinancials } from '../../../rules/cost/earned-value.ts';
import { addDaysIso } from '../../../rules/values/dates.ts';
import { cashflowTotals, nextPeriodAfter, periodRows, proposePeriod } from './cash-flow-periods.ts';
import { buildSCurveData, predictTrend, type Snapshot, viewOf } from './rules.ts';

describe('the S-curve', () => {
  const view = { bac: 100_000, ev: 40_000, ac: 50_000 };
  const over = (days: number) => ({ start: '2026-01-01', end: addDaysIso('2026-01-01', days) });
  const baselineOf = (days: number) => buildSCurveData(over(days), view, [], '2026-01-01').flatMap(row => row.Baseline ?? []);

  it.each([
    [-5, 0],
    [0, 0],
    [2, 3],
    [10, 5],
    [365, 54],
    [1000, 61],
  ])('over %i days has %i planned points', (days, count) => expect(baselineOf(days)).toHaveLength(count));

  it('runs from nothing to the budget', () => expect(baselineOf(28)).toEqual([0, 7010, 50_000, 92_990, 100_000]));

  it('draws actuals from the start through the snapshots to today, and no further', () => {
    const snapshots = [{ snapshot_date: '2026-01-11', ev: 10_000, ac: 20_000 }] as Snapshot[];
    const earned = (scope?: string) =>
      buildSCurveData(over(28), { ...view, scope }, snapshots, '2026-01-21').map(row => [row.date.slice(8), row.EV]);
    expect(earned()).toEqual([
      ['01', 0],
      ['08', 7000],
      ['11', 10_000],
      ['15', 22_000],
      ['21', 40_000],
      ['22', null],
      ['29', null],
    ]);
    expect(earned('EIFS').slice(0, 3)).toEqual([
      ['01', 0],
      ['08', 14_000],
      ['15', 28_000],
    ]);
  });

  it('is only today for a project without dates', () => {
    expect(buildSCurveData({}, view, [], '2026-01-21')).toEqual([{ date: '2026-01-21', EV: 40_000, AC: 50_000, isLive: true }]);
  });
});

const YEAR = { start_date: '2026-01-01', end_date: '2026-12-31' };
it.each([
  ['lacks dates', {}, {}, true],
  ['is not begun', {}, { percent_complete: 0 }, false],
  ['has a typed value', {}, { planned_to_date: 400 }, false],
  ['goes by the dates of the project', YEAR, {}, false],
])('an SPI above 1 is too high if a line with work %s', (_, project, line, isSpiTooHigh) => {
  const half = { scope: 'Drywall', original_budget: 1000, percent_complete: 50 };
  const budget = [
    { ...half, ...YEAR },
    { ...half, ...line },
  ];
  const records = { budget, costEntries: [], changeOrders: [], invoices: [] };
  const model = computeFinancials(records, project, new Date(2026, 2, 1));
  expect(['', 'Drywall'].map(scope => viewOf(model, scope).isSpiTooHigh)).toEqual([isSpiTooHigh, isSpiTooHigh]);
});

describe('the trend', () => {
  const predict = (cpis: (number | null)[], cpi: number | null = 0.93) =>
    predictTrend(cpis.map(cpi => ({ cpi })) as Snapshot[], { cpi, bac: 1_000_000, eac: 1_200_000 });

  it('projects the next index, the chance of an overrun and the cost at completion', () => {
    const { cpi, overrunProbability, eac } = predict([1, 0.98, 0.95, 0.93]);
    expect([cpi.slope, cpi.projected, overrunProbability, eac]).toEqual(
      [-0.024, 0.906, 0.152, 1_103_752.759].map(value => expect.closeTo(value, 3)),
    );
  });

  it('fits the last eight snapshots, and a missing index leaves a gap', () => {
    expect(predict([9, 9, 1, null, null, null, 0, null, null, 0.3]).cpi).toMatchObject({ n: 2, slope: expect.closeTo(-0.1) });
  });

  it('stays finite without any index and when the trend falls through zero', () => {
    expect(predict([null, null, null], null)).toMatchObject({ overrunProbability: 0, eac: 1_000_000 });
    expect(predict([1, 0.5, 0.1], 0.1)).toMatchObject({ overrunProbability: 0.95, eac: 1_200_000 });
  });
});

describe('cash flow periods', () => {
  it.each([
    [[], '2026-03-01', '2026-03'],
    [['2026-03', '2026-04'], '2026-03-31', '2026-05'],
    [['1', '10', '2'], '2026-03-01', '11'],
    [['1', '2026-03'], '2026-03-01', '2026-04'],
    [[], '2015-12-31', '2026-07'],
    [[], null, '2026-07'],
  ])('after %j in a project from %s begin with %s', (periods, start, proposed) => {
    expect(proposePeriod(periods, start, new Date(2026, 6, 31))).toBe(proposed);
  });

  it.each([
    ['7', '8'],
    ['2026-12', '2027-01'],
    ['2026-01-31', '2026-03-03'],
    ['Q3', ''],
    ['2025-26', ''],
  ])('go on from %s to "%s"', (period, next) => expect(nextPeriodAfter(period)).toBe(next));

  it('are sorted as numbers; of two rows the last counts, and the draws of the month stand apart', () => {
    const actual = [
      { id: 1, period: '2', net: 150, _draws: 50 },
      { id: 2, period: '2', net: 30 },
    ];
    expect(periodRows({ forecast: [{ id: 1, period: '10', net: 5 }], actual })).toMatchObject([
      { period: '2', forecast: 0, actual: 30, drawn: 50 },
      { period: '10', forecast: 5, actual: 0, drawn: 0 },
    ]);
  });

  it('compare the forecast up to the last actual amount', () => {
    const rows = periodRows({
      forecast: ['1', '2', '3', '4'].map(period => ({ id: 1, period, net: 100 })),
      actual: [
        { id: 1, period: '1', net: 90 },
        { id: 2, period: '3', net: 230 },
        { id: null, period: '4', net: 800, _draws: 800 },
      ],
    });
    expect(cashflowTotals(rows)).toEqual({ forecast: 400, forecastToDate: 300, actual: 320 });
  });
});
