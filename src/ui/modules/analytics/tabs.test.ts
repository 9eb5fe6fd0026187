import { expect, it } from 'vitest';
import { calcEVM, computeFinancials } from '../../../rules/cost/earned-value.ts';
import type { Project } from '../../kit/data/app-context.ts';
import { portfolioCharts, portfolioRecords, portfolioTiles } from './portfolio/rules.ts';
import { cashSnapshot, radarScores, scopeViews } from './project/rules.ts';

const projects = [
  {
    id: 1,
    name: 'Pushed',
    type: 'Cladding',
    trade_type: 'Roofing',
    status: 'Active',
    health: 'at risk',
    contract_value: 100_000,
    contract_baseline_amount: 95_000,
    progress: 30,
  },
  { id: 2, name: 'Unbudgeted', status: 'on-hold', health: 'delayed', contract_value: 500, progress: 60 },
  { id: 3, name: 'Archived', status: 'archived', contract_value: 9000, budget: 8000 },
  { id: 4, name: 'Demo', status: 'active', contract_value: 9, is_demo: 1 },
] as Partial<Project>[] as Project[];

it.each([
  [0, 0, 'Sum of contract values · no budget pushed yet'],
  [95_000, 9, 'Sum of contracts · Budget $100,000.00 (on target)'],
  [0, 105_000, 'Sum of contracts · Budget $110,000.00 ($10,000.00 over)'],
])('sums the portfolio without archived and demo projects against a budget of %d, or %d typed', (original_budget, budget, sub) => {
  const [first, ...others] = projects;
  expect(
    portfolioTiles(portfolioRecords([{ ...first, budget }, ...others], { 1: { original_budget, approved_co_total: 5000 } })),
  ).toMatchObject([
    { value: '$100,500.00', sub },
    { value: 2, sub: '1 active · 1 on-hold · 1 archived' },
    { value: 1, tone: 'red' },
    { value: '45%' },
  ]);
});

it.each([
  ['not below what it has cost', [{ original_budget: 160 }], 230, { forecast: 230, variance: -70 }],
  [
    'by its progress',
    [{ original_budget: 160, percent_complete: 50 }],
    120,
    { forecast: expect.closeTo(240), variance: expect.closeTo(-80) },
  ],
  [
    'with the budget that was moved to a new line',
    [{ original_budget: 160, transfer_adj: -60 }, { transfer_adj: 60 }],
    150,
    { variance: 0 },
  ],
])('forecasts a scope %s', (_, lines, amount, expected) => {
  const budget = lines.map(line => ({ scope: 'Walls', ...line }));
  const costEntries = [{ scope: 'Walls', status: 'paid', amount }];
  const { divisionSummary } = computeFinancials({ budget, costEntries, changeOrders: [], invoices: [] }, {}, new Date());
  expect(scopeViews(divisionSummary).variance).toMatchObject([expected]);
});

it('calls no archived or cancelled project at risk', () => {
  const risky = ['Archived', 'cancelled', 'completed'].map(status => ({ ...projects[0]!, status, health: 'critical' }));
  expect(portfolioTiles(portfolioRecords(risky, {}))[2]).toMatchObject({ label: 'At-Risk / Delayed', value: 1 });
});

it('charts each trade, and a variance only for a pushed budget', () => {
  expect(portfolioCharts(portfolioRecords(projects, { 1: { original_budget: 110_000 } }))).toMatchObject({
    health: [{ name: 'At Risk' }, { name: 'Delayed' }, { name: 'Unrated', pct: 33 }],
    types: [{ name: 'Roofing' }, { name: 'Other' }],
    contracts: [{ name: 'Pushed' }, { name: 'Unbudgeted' }],
    variances: [{ variance: -10_000 }],
    withoutBudget: [{ name: 'Unbudgeted' }, { name: 'Archived' }],
  });
});

it('counts the cost of a division once, and takes spending for progress that nobody reported', () => {
  const budget = [1000, 3000].map(original_budget => ({ scope: 'Walls', division_id: '09', original_budget }));
  const costEntries = [{ division_id: '09', status: 'paid', amount: 400 }];
  const financials = computeFinancials({ budget, costEntries, changeOrders: [], invoices: [] }, {}, new Date());
  expect(scopeViews(financials.divisionSummary)).toMatchObject({
    comparison: [{ original: 4000, actual: 400 }],
    progress: [{ value: 10 }],
  });
  expect(radarScores(calcEVM(financials), financials.pctComplete).map(({ score }) => score)).toEqual([0, 0, 0, 1.8]);
});

it.each(['07', ''])('gives each scope its own cost and changes when their division is "%s"', division_id => {
  const budget = ['Panels', 'Roofing'].map(scope => ({ scope, division_id, original_budget: 1000 }));
  const roofing = { scope: 'Roofing', division_id, status: 'approved' };
  const records = { budget, costEntries: [{ ...roofing, amount: 400 }], changeOrders: [{ ...roofing, co_value: 50 }], invoices: [] };
  expect(scopeViews(computeFinancials(records, {}, new Date()).divisionSummary).comparison).toMatchObject([
    { name: 'Panels', actual: 0, revised: 1000 },
    { name: 'Roofing', actual: 400, revised: 1050 },
  ]);
});

it('sets live claims against live bills', () => {
  const claims = ['paid', 'submitted', 'draft', ''].map(status => ({ status, gross_amount: 113, tax_amount: 13, holdback_amount: 10 }));
  const bills = [
    { status: 'paid', total: 226 },
    { id: 7, total: 0, amount: 50, tax_amount: 5 },
    { status: 'void', total: 9 },
  ];
  const settlements = { payments: [{ invoice_id: 7, amount: 20 }], creditNotes: [{ invoice_id: 7, amount: 10, tax_amount: 1 }] };
  expect(cashSnapshot(claims, settlements, [{ amount: 8 }], bills)).toEqual({
    ar: { total: 200, settled: 98, open: 102 },
    ap: { total: 270, settled: 246, open: 24 },
    netPosition: -148,
  });
});
