import { describe, expect, it } from 'vitest';
import { CASH_RULES, cashFlow } from './cash-flow.ts';
import { jobCost } from './job-cost.ts';
import { profitability } from './profitability.ts';
import { missingFromWip, originalContract, wipOfRecords } from './wip.ts';

const UNSETTLED = { payments: [], creditNotes: [] };
const NOTHING = { budget: [], changeOrders: [], costEntries: [], claims: [], settlements: UNSETTLED, releases: [] };

it('sets the budget of each scope against its changes, orders and costs', () => {
  const { rows, total } = jobCost({
    budget: [
      { division_name: 'Concrete', original_budget: 15_000, percent_complete: 40 },
      { scope: ' Concrete ', original_budget: 5000, percent_complete: 80 },
    ],
    changeOrders: [
      { scope: 'Concrete', status: 'Approved', type: 'Deduction', co_value: 6000 },
      { scope: 'Roof', status: 'approved', co_value: 20_000 },
      { scope: 'Roof', status: 'pending', co_value: 9 },
    ],
    costEntries: [
      { scope: 'Concrete', status: 'paid', amount: 12_000 },
      { scope: 'Concrete', status: 'rejected', category: 'material', amount: 9 },
      { status: 'approved', amount: 500 },
    ],
    purchaseOrders: [
      { scope: 'Concrete', status: 'draft', amount: 3000 },
      { scope: 'Concrete', status: 'closed', amount: 9 },
    ],
  });
  expect(rows).toMatchObject([
    { scope: 'Roof', budget: 0, revised: 20_000, pct: 0 },
    { scope: 'Concrete', revised: 14_000, pct: 50, forecast: 15_000, variance: -1000 },
    { scope: '— Unscoped —', actual: 500 },
  ]);
  expect(total).toMatchObject({ revised: 34_000, forecast: 15_500, variance: 18_500 });
});

describe('the WIP schedule', () => {
  it('earns revenue by cost, and bills live claims before tax', () => {
    const figures = wipOfRecords(
      {
        ...NOTHING,
        budget: [{ original_budget: 800_000, percent_complete: 5 }],
        changeOrders: [
          { status: 'approved', type: 'Addition', co_value: 50_000 },
          { status: 'approved', type: 'Deduction', co_value: 20_000 },
        ],
        costEntries: [{ status: 'approved', amount: 415_000 }],
        claims: [
          { status: 'Paid', gross_amount: 282_500, tax_amount: 32_500 },
          { status: 'submitted', gross_amount: 350_000 },
          ...['draft', 'void', 'rejected', 'cancelled', null].map(status => ({ status, gross_amount: 9 })),
        ],
      },
      { contract_value: 1_000_000 },
    );
    expect(figures).toMatchObject({
      adjustedContract: 1_030_000,
      ecac: 830_000,
      pctComplete: 0.5,
      earnedRevenue: 515_000,
      etc: 415_000,
      overUnderBilling: 85_000,
      accountsReceivable: 350_000,
      backlog: 430_000,
      grossProfitForecast: 200_000,
      grossProfitToDate: 100_000,
      marginAtCompletion: expect.closeTo(19.4, 1),
    });
    expect(missingFromWip(figures)).toEqual([
      'By the progress recorded in Cost Control, this job will cost $8.30M, more than its ECAC: profit and margin are too high here.',
    ]);
  });

  it.each([
    ['60 % done', [{ original_budget: 450_000, percent_complete: 60 }], 'active', 716_666.67],
    [
      'done in the line without the change order',
      [{ original_budget: 450_000, percent_complete: 100 }, { approved_cos: 50_000 }],
      '',
      477_777.78,
    ],
    ['within its budget', [{ original_budget: 450_000, percent_complete: 96 }], 'active', 0],
    ['completed', [{ original_budget: 450_000, percent_complete: 60 }], 'Completed', 0],
  ])('warns of the cost that Cost Control forecasts beyond the budget: a job that is %s', (_, budget, status, expected) => {
    const costEntries = [{ status: 'paid', amount: 430_000 }];
    expect(wipOfRecords({ ...NOTHING, budget, costEntries }, { status }).costBeyondEcac).toBe(expected);
  });

  it('without budget lines starts from the budget of the project', () => {
    expect(wipOfRecords({ ...NOTHING, costEntries: [{ status: 'paid', amount: 60 }] }, { budget: 80 })).toMatchObject({
      ecac: 80,
      pctComplete: 0.75,
    });
  });

  it.each([
    [0, 0.2],
    [500_000, 1],
  ])('with a cost of %d is %d complete', (amount, complete) => {
    const budget = [
      { original_budget: 100_000, percent_complete: 50 },
      { original_budget: 300_000, percent_complete: 10 },
    ];
    expect(wipOfRecords({ ...NOTHING, budget, costEntries: [{ status: 'paid', amount }] }, {}).pctComplete).toBe(complete);
  });

  it.each([
    ['beyond its budget', 160_000, { ecac: 230_000, etc: 0, pctComplete: 1, grossProfitForecast: -30_000, marginAtCompletion: -15 }],
    ['without any budget', 0, { ecac: 230_000, pctComplete: 0, grossProfitForecast: -30_000 }],
  ])('forecasts the loss of a job %s', (_, original_budget, expected) => {
    const records = { ...NOTHING, budget: [{ original_budget }], costEntries: [{ status: 'paid', amount: 230_000 }] };
    expect(wipOfRecords(records, { contract_value: 200_000 })).toMatchObject(expected);
  });

  it.each([
    ['paid in part', 'approved', 565, 0, { billedToDate: 1000, billedPaid: 500, accountsReceivable: 500 }],
    ['settled by a payment and a credit note', 'paid', 904, 200, { billedToDate: 800, billedPaid: 800, accountsReceivable: 0 }],
    ['credited in full', 'paid', 0, 1000, { billedToDate: 0, billedPaid: 0 }],
  ])('receives of a claim %s only what was paid', (_, status, paid, credit, expected) => {
    const claims = [{ id: 1, status, gross_amount: 1130, tax_amount: 130, net_amount: 1130 }];
    const settlements = {
      payments: [{ claim_id: 1, amount: paid }],
      creditNotes: [{ claim_id: 1, amount: credit, tax_amount: credit * 0.13 }],
    };
    expect(wipOfRecords({ ...NOTHING, claims, settlements }, {})).toMatchObject(expected);
  });

  it('receives holdback when the owner releases it', () => {
    const claims = [{ status: 'paid', gross_amount: 223_400, tax_amount: 23_400, holdback_amount: 20_000, net_amount: 203_400 }];
    const releases = [{ amount: 5000 }, { amount: 9, sub_id: 1 }];
    expect(wipOfRecords({ ...NOTHING, claims, releases }, {})).toMatchObject({
      billedToDate: 200_000,
      billedPaid: 185_000,
      accountsReceivable: 15_000,
    });
  });

  it('of an empty project is all zeros, and names what it lacks', () => {
    const figures = wipOfRecords(NOTHING, {});
    expect(new Set(Object.values(figures))).toEqual(new Set([0]));
    expect(missingFromWip(figures)).toHaveLength(4);
  });

  it.each([
    ['posted to the contract', { contract_value: 1030, contract_baseline_amount: 1000 }, 1000],
    ['posted to a contract of 0', { contract_value: 30, contract_baseline_amount: 0 }, 0],
    ['posted, and the contract corrected since', { contract_value: 1130, contract_baseline_amount: 1000 }, 1100],
    ['never posted', { contract_value: 1000, contract_baseline_amount: null }, 1000],
  ])('counts a change order once that was %s', (_, project, original) => expect(originalContract(project, 30)).toBe(original));
});

describe('cash flow', () => {
  const records = {
    claims: [
      { id: 1, status: 'paid', invoice_date: '2024-03-20', paid_date: '2024-05-02', net_amount: 900, gross_amount: 1000 },
      { id: 2, status: null, claim_date: '2024-03-31T23:30:00Z', gross_amount: 50 },
      { id: 3, status: 'Draft', invoice_date: '2024-01-01', net_amount: 9 },
      { status: 'paid', net_amount: 9 },
    ],
    settlements: {
      creditNotes: [],
      payments: [
        { claim_id: 1, payment_date: '2024-05-02', amount: 900 },
        { claim_id: 2, payment_date: '2024-05-20', amount: 15 },
        { claim_id: 3, payment_date: '2024-05-20', amount: 5 },
        { invoice_id: 2, payment_date: '2024-05-21', amount: 9 },
      ],
    },
    releases: [
      { release_date: '2024-06-10', amount: 100, tax_amount: 13 },
      { release_date: '2024-07-10', amount: 9, sub_id: 1 },
    ],
    costsByMonth: [
      { month: '2024-03', status: 'paid', category: null, amount: 300 },
      { month: '2024-03', status: 'rejected', category: 'material', amount: 70 },
      { month: '2024-03', status: 'approved', category: 'indirect', vendor: 'Depreciation', amount: 1000 },
      { month: null, status: 'paid', category: null, amount: 9 },
    ],
    uncostedBills: [
      { id: 5, status: 'paid', invoice_date: '2024-04-11', paid_date: '2024-05-11', amount: 70 },
      { id: 6, status: 'approved', invoice_date: '2024-05-12', amount: 9 },
    ],
  };

  it('sets what was billed and booked beside what was paid, and carries the balance over empty months', () => {
    expect(cashFlow(records, CASH_RULES.report).rows).toEqual([
      { month: '2024-03', inflowPlanned: 950, inflow: 0, outflowPlanned: 1370, outflow: 300, net: -300, balance: -300 },
      { month: '2024-05', inflowPlanned: 0, inflow: 920, outflowPlanned: 0, outflow: 70, net: 850, balance: 550 },
      { month: '2024-06', inflowPlanned: 113, inflow: 113, outflowPlanned: 0, outflow: 0, net: 113, balance: 663 },
    ]);
    expect(cashFlow(records, CASH_RULES.deepDive).total).toEqual({
      inflowPlanned: 0,
      inflow: 1033,
      outflowPlanned: 0,
      outflow: 370,
      net: 663,
    });
  });

  it('keeps each instalment in its own month, and takes no credit note for cash', () => {
    const { rows } = cashFlow(
      {
        claims: [{ id: 1, status: 'paid', invoice_date: '2024-01-31', paid_date: '2024-03-05', net_amount: 1130 }],
        releases: [],
        costsByMonth: [],
        uncostedBills: [{ id: 1, status: 'approved', invoice_date: '2024-01-10', amount: 400, tax_amount: 100, total: 500 }],
        settlements: {
          payments: [
            { claim_id: 1, payment_date: '2024-02-20', amount: 600 },
            { claim_id: 1, payment_date: '2024-03-05', amount: 417 },
            { invoice_id: 1, payment_date: '2024-02-25', amount: 250 },
          ],
          creditNotes: [{ claim_id: 1, note_date: '2024-03-01', amount: 100, tax_amount: 13 }],
        },
      },
      CASH_RULES.report,
    );
    expect(rows).toMatchObject([
      { month: '2024-01', inflowPlanned: 1130, inflow: 0, outflow: 0 },
      { month: '2024-02', inflow: 600, outflow: 200 },
      { month: '2024-03', inflowPlanned: -113, inflow: 417, balance: 817 },
    ]);
  });

  it('of the deep dive starts its balance twelve months back', () => {
    const claims = Array.from({ length: 14 }, (_, index) => ({ status: 'paid', paid_date: `${2010 + index}-01-01`, net_amount: 1 }));
    const { rows } = cashFlow({ claims, settlements: UNSETTLED, releases: [], costsByMonth: [], uncostedBills: [] }, CASH_RULES.deepDive);
    expect([rows[0], rows.at(-1)]).toMatchObject([{ month: '2012-01', balance: 1 }, { balance: 12 }]);
  });
});

it('forecasts the profit of running, finished and pursued projects', () => {
  const { rows, total, uncostedBills } = profitability({
    projects: [
      { id: 1, name: 'Running', status: 'Active', contract_value: 490_000, contract_baseline_amount: 500_000 },
      { id: 2, name: 'Pursued', status: 'tender' },
      { id: 3, name: 'Demo', status: 'active', is_demo: 1, contract_value: 9 },
      { id: 4, name: 'Paused', status: 'on-hold', contract_value: 9 },
      { id: 5, name: 'Without budget lines', status: 'planning', contract_value: 90_000, budget: 60_000 },
    ],
    aggregates: {
      1: { original_budget: 420_000, approved_co_total: -10_000, actual_cost: 205_000 },
      2: { original_budget: 300_000, actual_cost: 310_000 },
    },
    progress: { 1: 0.25 },
    uncostedBills: [1, 4].map(project_id => ({ project_id, status: 'approved', amount: 9, count: 1 })),
  });
  expect(rows).toMatchObject([
    { contractValue: 500_000, adjustedContract: 490_000, ecac: 410_000, margin: expect.closeTo(16.3, 1), costBeyondEcac: 820_000 },
    { adjustedContract: 300_000, ecac: 310_000, grossProfit: -10_000, costBeyondEcac: 0 },
    { originalBudget: 60_000, grossProfit: 30_000 },
  ]);
  expect(uncostedBills).toMatchObject([{ project_id: 1 }]);
  expect(total).toMatchObject({ adjustedContract: 880_000, grossProfit: 100_000 });
});
