import { dollars, formatPct1, roundMoney } from '../../../../rules/values/money.ts';
import { plural } from '../../../../rules/values/text.ts';
import { sumOf } from '../../../../rules/values/values.ts';
import { band } from '../../../kit/data/choices.ts';

export interface BudgetVarianceItem {
  name: string;
  budget: number;
  actual: number;
}

/** Positive is a saving. Rounded to cents, so that an item spent to its budget is neither over nor under. */
function varianceOf(budget: number, actual: number) {
  const variance = roundMoney(budget - actual);
  return { variance, variancePct: budget > 0 ? (variance * 100) / budget : 0 };
}

export type AnalysedItem = BudgetVarianceItem & ReturnType<typeof varianceOf>;
export type VarianceStatus = 'healthy' | 'watch' | 'warning' | 'critical';

const ON_BUDGET_PCT = 3;
const CONCENTRATION = 0.4;

const money = (amount: number) => dollars(Math.abs(amount), 0);
const percent = (value: number) => formatPct1(Math.abs(value));

function analyse(given: readonly BudgetVarianceItem[]) {
  const items = given.map(item => ({ ...item, ...varianceOf(item.budget, item.actual) }));
  const totalBudget = sumOf(items, item => item.budget);
  const totalActual = sumOf(items, item => item.actual);
  const { variance: totalVariance, variancePct } = varianceOf(totalBudget, totalActual);
  return {
    items,
    totalBudget,
    totalActual,
    totalVariance,
    variancePct,
    overItems: items.filter(item => item.variance < 0).sort((a, b) => a.variance - b.variance),
    underItems: items.filter(item => item.variance > 0).sort((a, b) => b.variance - a.variance),
    status: band<VarianceStatus>(
      variancePct,
      [
        [-ON_BUDGET_PCT, 'healthy'],
        [-10, 'watch'],
        [-20, 'warning'],
      ],
      'critical',
    ),
  };
}

type Analysis = ReturnType<typeof analyse>;

function verdict({ totalBudget, totalVariance, variancePct, overItems, underItems }: Analysis): string {
  if (totalBudget === 0) return 'No budget has been set for this project yet.';
  if (Math.abs(variancePct) <= ON_BUDGET_PCT)
    return `Project is on budget — within ${percent(variancePct)} of the total budget of ${money(totalBudget)}.`;
  const by = `${money(totalVariance)} (${percent(variancePct)})`;
  return totalVariance < 0
    ? `Project is over budget by ${by}. ${plural(overItems.length, 'cost item is', 'cost items are')} contributing to the overrun.`
    : `Project is under budget by ${by} — ${plural(underItems.length, 'item is', 'items are')} tracking below estimate.`;
}

function findings({ items, totalBudget, totalActual, overItems: [worst], underItems: [best] }: Analysis): string[] {
  const untouched = totalActual > 0 ? items.filter(item => item.budget > 0 && item.actual === 0) : [];
  const dominant = items.find(item => totalBudget > 0 && item.budget / totalBudget > CONCENTRATION);
  return [
    worst &&
      `Largest overrun: "${worst.name}" is ${percent(worst.variancePct)} over budget (${money(worst.variance)} over the ${money(worst.budget)} estimate).`,
    worst &&
      best &&
      `Best saving: "${best.name}" is ${money(best.variance)} under budget (${percent(best.variancePct)} below estimate) — partially offsetting overruns.`,
    untouched.length > 0 &&
      `${plural(untouched.length, 'item has', 'items have')} no costs recorded yet (${money(sumOf(untouched, item => item.budget))} of remaining budget). Ensure these are tracked as work progresses.`,
    dominant &&
      `Concentration risk: "${dominant.name}" represents ${percent((dominant.budget / totalBudget) * 100)} of the total budget — monitor this closely.`,
  ].filter(sentence => typeof sentence === 'string');
}

/** Totals, a status, the items over and under budget, and one to five sentences about them. */
export function analyseBudgetVariance(items: readonly BudgetVarianceItem[]) {
  const analysis = analyse(items);
  return { ...analysis, insights: [verdict(analysis), ...findings(analysis)] };
}
