import type { BudgetLine } from '../../../contract/cost.ts';
import { type ProjectFinancials, scopeEVM } from '../../../rules/cost/earned-value.ts';
import { isActualCostEntry, isApprovedCo } from '../../../rules/values/statuses.ts';
import { groupBy, num, scopeKey, sumOf } from '../../../rules/values/values.ts';
import type { Row } from '../../../schema/tables.ts';

const NO_SCOPE = 'No Scope';

interface Records {
  budget: readonly BudgetLine[];
  entries: readonly Row<'cost_entries'>[];
  changeOrders: readonly Row<'change_orders'>[];
  financials: Pick<ProjectFinancials, 'actualCostFromInvoices'>;
}

export interface ScopeGroup {
  scope: string;
  lines: readonly BudgetLine[];
  /** Approved change orders only. */
  changes: readonly Row<'change_orders'>[];
  /** All cost entries, also those that do not count as actual cost. */
  entries: readonly Row<'cost_entries'>[];
  /** Vendor bills without a cost entry. */
  billed: number;
  original: number;
  transferred: number;
  figures: ReturnType<typeof scopeEVM>[number];
}

/**
 * The budget by scope, sorted by name. Costs and change orders of a scope without a budget, and vendor bills without a cost
 * entry, are grouped under "No Scope" at the end, so that the scopes add up to the project's total.
 */
export function scopeGroups({ budget, entries, changeOrders, financials }: Records): ScopeGroup[] {
  const known = new Set(budget.map(line => scopeKey(line.scope)));
  const scopeOf = ({ scope }: { scope: string | null }) => (known.has(scopeKey(scope)) && scopeKey(scope)) || NO_SCOPE;
  const approved = changeOrders.filter(isApprovedCo);
  const [linesOf, entriesOf, changesOf] = [groupBy(budget, scopeOf), groupBy(entries, scopeOf), groupBy(approved, scopeOf)];
  const billed = financials.actualCostFromInvoices;

  const placed = <Item extends { scope: string | null }>(items: readonly Item[]) => items.map(item => ({ ...item, scope: scopeOf(item) }));
  const needsNoScope = billed !== 0 || entriesOf.has(NO_SCOPE) || changesOf.has(NO_SCOPE);
  const isBudgeted = ({ scope }: { scope: string | null }) => known.has(scopeKey(scope));
  const costs = entries.filter(isActualCostEntry);
  const rows = scopeEVM(
    [...placed(budget), ...(needsNoScope && !linesOf.has(NO_SCOPE) ? [{ scope: NO_SCOPE }] : [])],
    placed(costs.filter(isBudgeted)),
    placed(approved),
  );
  const unbudgeted = billed + sumOf(costs, cost => (isBudgeted(cost) ? 0 : num(cost.amount)));
  // These costs are paid from the scopes' budgets, which are in the forecast already: they raise it only when the cost exceeds it.
  const overrun = Math.max(0, unbudgeted + sumOf(rows, ({ actual, eac }) => actual - eac));
  return rows
    .map(row =>
      row.scope === NO_SCOPE ? { ...row, actual: row.actual + unbudgeted, eac: row.eac + overrun, vac: row.vac - overrun } : row,
    )
    .sort((a, b) => Number(a.scope === NO_SCOPE) - Number(b.scope === NO_SCOPE) || a.scope.localeCompare(b.scope))
    .map(figures => {
      const lines = linesOf.get(figures.scope) ?? [];
      return {
        scope: figures.scope,
        lines,
        changes: changesOf.get(figures.scope) ?? [],
        entries: entriesOf.get(figures.scope) ?? [],
        billed: figures.scope === NO_SCOPE ? billed : 0,
        original: sumOf(lines, line => num(line.original_budget)),
        transferred: sumOf(lines, line => num(line.transfer_adj)),
        figures,
      };
    });
}
