import { expect, test } from 'vitest';
import { computeFinancials } from '../../../rules/cost/earned-value.ts';
import type { Row } from '../../../schema/tables.ts';
import { commitmentsByScope } from './committed/rules.ts';
import { type CostReport, costControlReport, type Section } from './print.ts';
import { scopeGroups } from './scopes.ts';

const records = {
  budget: [
    { scope: 'Roofing', original_budget: 100_000, transfer_adj: -10_000, percent_complete: 50 },
    { scope: 'Drywall ', original_budget: 20_000, transfer_adj: 10_000, total_qty: 10, completed_qty: 4, percent_complete: 90 },
  ],
  entries: [
    { scope: 'Roofing', amount: 40_000, category: 'direct', status: 'approved' },
    { scope: 'Roofing', amount: 999, category: 'committed', status: 'pending' },
    { scope: 'Landscaping', amount: 700, category: 'direct', status: 'paid' },
    { scope: null, amount: 30, category: 'direct', status: 'paid' },
  ],
  changeOrders: [
    { scope: 'Roofing', co_number: '1', co_value: 10_000, type: 'Addition', status: 'approved' },
    { scope: 'Landscaping', co_number: '2', co_value: 500, type: 'Deduction', status: 'Approved' },
    { scope: 'Roofing', co_number: '3', co_value: 9_000, type: 'Addition', status: 'Pending' },
  ],
} as unknown as { budget: Row<'masterformat_budget'>[]; entries: Row<'cost_entries'>[]; changeOrders: Row<'change_orders'>[] };
const invoices = [{ status: 'approved', amount: 5000, invoice_number: 'B-1' }];
const financials = computeFinancials({ ...records, costEntries: records.entries, invoices }, null, new Date());
const purchaseOrders = [{ po_number: 'PO-7', scope: 'roofing', amount: 8000, status: 'issued' }] as Row<'purchase_orders'>[];
const subcontracts = [{ trade: 'Drywall', contract_value: 25_000 }] as Row<'subcontractors'>[];
const commitments = commitmentsByScope(records.budget, { purchaseOrders, subcontracts, entries: records.entries });
const report: CostReport = { ...records, commitments, financials, settings: {}, project: { name: 'School' } as CostReport['project'] };

test('the scopes add up to the project, whatever has no budget line', () => {
  const groups = scopeGroups(report).map(({ scope, figures }) => [scope, figures.revisedBudget, figures.actual, figures.eac]);
  expect(groups).toEqual([
    ['Drywall', 30_000, 0, 30_000],
    ['Roofing', 100_000, 40_000, 80_000],
    ['No Scope', -500, 5730, -500],
  ]);
  expect(groups.reduce((sum, group) => sum + Number(group[2]), 0)).toBe(financials.actualCost);
  expect(groups.reduce((sum, group) => sum + Number(group[1]), 0)).toBe(financials.revisedBudget);
});

test('costs without a budget line raise the forecast only when the cost exceeds it', () => {
  const forecast = (actualCostFromInvoices: number, budget = records.budget) =>
    scopeGroups({ ...report, budget, financials: { actualCostFromInvoices } }).reduce((sum, { figures }) => sum + figures.eac, 0);
  expect([0, 68_770, 68_771].map(billed => forecast(billed))).toEqual([109_500, 109_500, 109_501]);
  // Its budget is for costs without a scope, not for the landscaping.
  const withoutScope = { scope: null, original_budget: 600 } as Row<'masterformat_budget'>;
  expect(forecast(0, [...records.budget, withoutScope])).toBe(110_100);
});

test('the costs listed under the scopes add up to the actual cost of the project', () => {
  const made = costControlReport({ ...report, sections: ['budget'] });
  const listed = [...made.matchAll(/class="costs">.*\$([\d,.]+)(?:<\/td><td>){2}<\/td><\/tr>/g)].map(found =>
    Number(found[1]!.replace(',', '')),
  );
  expect(listed.reduce((sum, amount) => sum + amount, 0)).toBe(financials.actualCost);
});

test('orders and subcontracts are committed on paper as on the screen', () => {
  const text = costControlReport({ ...report, sections: ['committed'] }).replace(/<[^>]+>/g, '');
  for (const amount of ['Roofing — $8,999', 'Drywall — $25,000', 'Total Committed$33,999.00', '+$95,501']) expect(text).toContain(amount);
});

test('the tax of a credit is printed, since the total takes it off', () => {
  const credit = { amount: -100, tax_amount: -13 } as Row<'cost_entries'>;
  const text = costControlReport({ ...report, entries: [credit], sections: ['entries'] }).replace(/<[^>]+>/g, ' ');
  expect(text.match(/-\$13\.00/g)).toHaveLength(2);
});

test('sections are printed in their own order, under a title that fits them', () => {
  const made = (...sections: Section[]) => costControlReport({ ...report, sections });
  const titleOf = (document: string) => /<title>(.*)<\/title>/.exec(document)![1];
  expect(titleOf(made('summary', 'budget'))).toBe('MasterFormat Budget — School');
  expect(titleOf(made('budget', 'summary'))).toBe('Cost Control Report — School');
  expect(titleOf(made('summary', 'progress'))).toBe('Cost Control Report — School');
  expect([...made('committed', 'summary').matchAll(/<h3>(.*?)<\/h3>/g)].map(found => found[1])).toEqual([
    'Project Summary',
    'Committed Costs',
  ]);
});

test('without any record every section says so', () => {
  const nothing = { budget: [], entries: [], changeOrders: [], commitments: [] };
  const empty = costControlReport({
    ...nothing,
    settings: {},
    financials: computeFinancials({ ...nothing, costEntries: [], invoices: [] }, null, new Date()),
  });
  for (const text of ['No budget set up', 'No cost entries', 'No budget data', 'No committed costs recorded', 'No change orders']) {
    expect(empty).toContain(text);
  }
  expect(empty).not.toMatch(/NaN|undefined|null|Infinity/);
});

test('a project without budget lines is printed against its contract value, as on the screen', () => {
  const none = { budget: [], entries: [], changeOrders: [], commitments: [] };
  const model = computeFinancials({ ...none, costEntries: [], invoices: [] }, { contract_value: 90_000 }, new Date());
  const text = costControlReport({ ...report, ...none, financials: model, sections: ['summary'] }).replace(/<[^>]+>/g, '');
  expect(text).toMatch(/From contract value \(no budget pushed yet\)\$90,000.*EAC\)\$90,000.*EAC\)\+\$0/);
});
