import type { BudgetLine } from '../../../../contract/cost.ts';
import { coValue } from '../../../../rules/changes/change-orders.ts';
import { revisedBudgetOf } from '../../../../rules/cost/budget.ts';
import { linePercent, scopeProgress } from '../../../../rules/cost/earned-value.ts';
import { eacForMethod } from '../../../../rules/cost/forecast.ts';
import { type EstimateTotals, preTaxBid } from '../../../../rules/estimating/calculation.ts';
import { roundCents, share } from '../../../../rules/values/money.ts';
import { isActualCostEntry, isApprovedCo } from '../../../../rules/values/statuses.ts';
import { groupBy, normalized, num, scopeKey, sumByKey, sumOf } from '../../../../rules/values/values.ts';
import type { ChangeOrder, CostEntry } from '../commands.ts';

export const lineName = (line: BudgetLine): string | null => line.description || line.division_name;

/** "Roofing · Div 07 · Membrane" */
export const budgetLineLabel = (line: Partial<BudgetLine>): string =>
  [line.scope, line.division_id && `Div ${line.division_id}`, line.description || line.division_name].filter(Boolean).join(' · ') ||
  `Line ${line.id}`;

function rollUp(scope: string, lines: BudgetLine[], changeOrders: ChangeOrder[], entries: CostEntry[]) {
  const original = sumOf(lines, line => num(line.original_budget));
  const transfers = sumOf(lines, line => num(line.transfer_adj));
  const approvedCos = sumOf(changeOrders.filter(isApprovedCo), coValue);
  const pendingCos = sumOf(changeOrders, changeOrder => (normalized(changeOrder.status) === 'pending' ? coValue(changeOrder) : 0));
  const revised = original + transfers + approvedCos;
  const actual = sumOf(entries, entry => (isActualCostEntry(entry) ? num(entry.amount) : 0));
  const done = scopeProgress(lines, revised);
  const ev = revised * done;
  const { eac } = eacForMethod({ liveAC: actual, divEV: ev, bac: revised, eacMethod: 'cpi', fallback: revised });
  return {
    ...{ scope, lines, changeOrders, entries, original, transfers, approvedCos, pendingCos, revised, actual, ev, eac },
    percent: done * 100,
    remaining: revised - actual,
    variance: revised - eac,
    needsBudget: lines.length === 0 && (actual > 0 || changeOrders.length > 0),
  };
}

export type ScopeBudget = ReturnType<typeof rollUp>;

/**
 * The budget scope by scope: first those of its lines, then those that only costs or change orders name. An entry without
 * a scope belongs to the line with the same description. Other records without one show only beside lines that have none either.
 */
export function budgetByScope(
  budget: readonly BudgetLine[],
  changeOrders: readonly ChangeOrder[],
  entries: readonly CostEntry[],
): ScopeBudget[] {
  const described = groupBy(
    budget.filter(line => scopeKey(line.scope) && normalized(lineName(line))),
    line => normalized(lineName(line)),
  );
  const linesOf = groupBy(budget, line => scopeKey(line.scope));
  const entriesOf = groupBy(entries, entry => scopeKey(entry.scope) || scopeKey(described.get(normalized(entry.description))?.[0]?.scope));
  const changesOf = groupBy(changeOrders, changeOrder => scopeKey(changeOrder.scope));
  const scopes = new Set([...linesOf.keys(), ...[...entriesOf.keys(), ...changesOf.keys()].filter(Boolean)]);
  return [...scopes].map(scope => rollUp(scope, linesOf.get(scope) ?? [], changesOf.get(scope) ?? [], entriesOf.get(scope) ?? []));
}

/** How the percent of a scope comes about, line by line. */
export function explainPercent({ lines, revised, percent, ev }: ScopeBudget): string {
  const thousands = (amount: number) => `$${(amount / 1000).toFixed(1)}K`;
  const parts = lines.map(line => {
    const [done, budget] = [linePercent(line), revisedBudgetOf(line)];
    const weight = revised === 0 ? 0 : budget / revised;
    return `  ${lineName(line) || 'Line'} · ${done.toFixed(0)}% × ${thousands(budget)} (${(weight * 100).toFixed(0)}% weight) → +${(done * weight).toFixed(1)}%`;
  });
  const sums = [`  Σ = ${percent.toFixed(1)}%`, `  EV = revised budget × % = ${thousands(ev)}`];
  return ['Weighted average % complete:', ...parts, '─'.repeat(28), ...sums].join('\n');
}

/** One budget line a scope at the bid price before GST/HST. Scopes of one name are added up, or the second would overwrite the first. */
export function estimateScopeLines({ tradeTotals, summary }: EstimateTotals) {
  const subtotal = sumOf(tradeTotals, trade => trade.total);
  const finalTotal = preTaxBid(summary) || subtotal;
  const markupRatio = subtotal > 0 ? finalTotal / subtotal : 1;
  const totals = sumByKey(
    tradeTotals,
    trade => trade.name.trim(),
    trade => trade.total,
  );
  // Shared to the cent, as in the schedule of values, so that the budget adds up to the contract.
  const prices = subtotal > 0 ? share(finalTotal, [...totals.values()]) : [...totals.values()].map(roundCents);
  const lines = [...totals.keys()]
    .map((scope, index) => ({ scope, description: scope, original_budget: prices[index]! }))
    .filter(line => line.original_budget > 0);
  return { lines, finalTotal, markupRatio };
}
