import { expect, test } from 'vitest';
import { computeFinancials } from '../../../rules/cost/earned-value.ts';
import { costControlTotals } from './rules.ts';

const changeOrders = [{ status: 'approved', co_value: 500 }];

test.each([
  ['no budget lines', [], [], 7000, 7000],
  ['only an approved change order', [], changeOrders, 6500, 7000],
  ['a budget line and a change order', [{ original_budget: 1000 }], changeOrders, 1000, 1500],
])('%s: the original budget and the change orders make the revised budget', (_, budget, cos, originalBudget, revisedBudget) => {
  const financials = computeFinancials({ budget, costEntries: [], changeOrders: cos, invoices: [] }, { contract_value: 7000 }, new Date());
  expect(costControlTotals(financials)).toMatchObject({ originalBudget, revisedBudget });
});
