import { describe, expect, it } from 'vitest';
import type { BudgetLine } from '../../../../contract/cost.ts';
import type { EstimateTotals } from '../../../../rules/estimating/calculation.ts';
import type { ChangeOrder, CostEntry } from '../commands.ts';
import { budgetByScope, estimateScopeLines, explainPercent } from './rules.ts';

const byScope = (lines: Partial<BudgetLine>[], changeOrders: Partial<ChangeOrder>[] = [], entries: Partial<CostEntry>[] = []) =>
  budgetByScope(lines as BudgetLine[], changeOrders as ChangeOrder[], entries as CostEntry[]);

describe('the budget by scope', () => {
  it('rolls a scope up from its lines, approved changes, transfers and actual cost', () => {
    const [eifs] = byScope(
      [
        {
          scope: 'EIFS',
          original_budget: 40_000,
          percent_complete: 150,
          transfer_adj: 10_000,
          approved_cos: 20_000,
          revised_budget: 70_000,
        },
        { scope: ' EIFS ', original_budget: 50_000, percent_complete: 20 },
      ],
      [
        { scope: 'EIFS', type: 'Addition', co_value: 21_000, status: 'Approved' },
        { scope: 'EIFS', type: 'Deduction', co_value: 1000, status: 'approved' },
        { scope: 'EIFS', type: 'Addition', co_value: 500, status: 'Pending' },
        { scope: 'eifs', type: 'Addition', co_value: 99, status: 'approved' },
      ],
      [
        { scope: 'EIFS', amount: 100_000, status: 'approved' },
        { scope: 'EIFS', amount: 7000, status: 'pending', category: 'committed' },
      ],
    );
    expect(eifs).toMatchObject({
      revised: 120_000,
      pendingCos: 500,
      ev: expect.closeTo(80_000),
      actual: 100_000,
      remaining: 20_000,
      eac: expect.closeTo(150_000),
      variance: expect.closeTo(-30_000),
    });
    expect(explainPercent(eifs!)).toContain('  Line · 100% × $70.0K (58% weight) → +58.3%');
  });

  it('places records without a budget line: by description, in a scope that needs a budget, or nowhere', () => {
    const scopes = byScope(
      [{ scope: 'EIFS', description: 'Zone A', original_budget: 0 }],
      [{ scope: 'Parging', co_value: 1 }, { co_value: 2 }],
      [
        { description: ' zone a ', amount: 10, status: 'paid' },
        { scope: 'Stucco', amount: 20, status: 'paid' },
        { description: 'Coffee', amount: 40, status: 'paid' },
      ],
    );
    expect(scopes.map(({ scope, actual, eac, percent, needsBudget }) => [scope, actual, eac, percent, needsBudget])).toEqual([
      ['EIFS', 10, 10, 0, false],
      ['Stucco', 20, 20, 0, true],
      ['Parging', 0, 0, 0, true],
    ]);
  });
});

describe('the budget of an estimate', () => {
  it('prices each scope at the bid before tax, and adds up scopes of one name', () => {
    const tradeTotals = [
      { name: 'EIFS', total: 12_345.67 },
      { name: 'Stucco', total: 80_000 },
      { name: 'Empty', total: 0 },
      { name: 'Stucco', total: 7654.33 },
    ];
    const { lines, finalTotal } = estimateScopeLines({
      tradeTotals,
      summary: { finalTotal: 133_340, gstHstAmount: 15_340 },
    } as EstimateTotals);
    expect(finalTotal).toBe(118_000);
    expect(lines.map(line => [line.scope, line.original_budget])).toEqual([
      ['EIFS', 14_567.89],
      ['Stucco', 103_432.11],
    ]);
  });

  it('adds up to the contract, to the cent', () => {
    const tradeTotals = ['Tile', 'Paint', 'Trim'].map(name => ({ name, total: 20 }));
    const { lines } = estimateScopeLines({ tradeTotals, summary: { finalTotal: 100, gstHstAmount: 0 } } as EstimateTotals);
    expect(lines.map(line => line.original_budget)).toEqual([33.34, 33.33, 33.33]);
  });
});
