import type { billing } from '../../contract/billing.ts';
import type { Handlers, Id } from '../../contract/operation.ts';
import type { wiring } from '../../contract/wiring.ts';
import { linesWork, pctComplete } from '../../rules/billing/sov-lines.ts';
import type { TradeTotals } from '../../rules/estimating/calculation.ts';
import type { ComponentLine } from '../../rules/estimating/lines.ts';
import { roundCents, share, sumMoney } from '../../rules/values/money.ts';
import { SQL_CLAIM_DRAFT } from '../../rules/values/statuses.ts';
import { groupBy, num, safeJsonParse, scopeKey, sumOf } from '../../rules/values/values.ts';
import type { Row } from '../../schema/tables.ts';
import { existing, inTransaction, run, value } from '../core/database.ts';
import { updateRow, upsert } from '../core/writer.ts';
import { preTaxTotal, priceEstimate, touchEstimate } from '../estimating/tree.ts';
import { existingProject } from '../projects/existing.ts';
import { hasIssuedClaim, setContractAmount } from './contract-value.ts';
import { baseScheduleOf } from './schedule-of-values.ts';

interface ScopeValue {
  name: string;
  value: number;
}

const scopesOf = (estimate: Id): TradeTotals[] => priceEstimate(estimate)?.totals.tradeTotals ?? [];
const linesOf = (scope: TradeTotals): ComponentLine[] => scope.assemblies.flatMap(assembly => assembly.lines);

type Line = Row<'schedule_of_values'>;

/**
 * Deletes the base scope's lines and returns those that a draft claim bills. Change order lines stay, and nothing is deleted once an
 * issued claim has billed against it.
 */
function clearBaseScope(project: Id): Line[] {
  if (hasIssuedClaim(project)) {
    throw new Error(
      'This project already has progress claims — awarding would overwrite the billed Schedule of Values. Use a change order instead.',
    );
  }
  const base = baseScheduleOf(project);
  run('delete from schedule_of_values where id in (select value from json_each(?))', JSON.stringify(base.map(line => line.id)));
  const hasDraft = value(`select 1 from progress_claims where project_id = ? and ${SQL_CLAIM_DRAFT}`, project);
  return hasDraft ? base.filter(line => num(line.prev_billed) || num(line.this_period)) : [];
}

const addLine = (line: Partial<Line>, amount: number) =>
  upsert('schedule_of_values', { ...line, scheduled_value: amount, balance_to_finish: amount });

/**
 * Moves what drafts bill to the new line of the same name, else to that of the same scope: left beside it, the work could be billed
 * twice. Work that the estimate no longer has keeps its line, without a value.
 */
function keepDraftBilling(project: Id, billed: Line[]): void {
  const lines = new Map(baseScheduleOf(project).map(line => [scopeKey(line.description), line]));
  const targetOf = (line: Line) => lines.get(scopeKey(line.description)) ?? lines.get(scopeKey(line.scope || line.description));
  for (const [target, moved] of groupBy(billed, targetOf)) {
    if (target) {
      const billing = { prev_billed: sumMoney(moved.map(line => line.prev_billed)), this_period: linesWork(moved) };
      updateRow('schedule_of_values', target.id, { ...billing, pct_complete: pctComplete({ ...target, ...billing }) });
    } else for (const { id: _id, ...line } of moved) addLine({ ...line, pct_complete: 0 }, 0);
  }
}

/** Every component counts, chosen or not, and only material carries wastage. */
const pushedCost = ({ component, effectiveQty }: ComponentLine): number =>
  effectiveQty * (num(component.labour_rate) + num(component.material_rate) * (1 + num(component.material_wastage_pct) / 100));

/** The bid before tax, shared among the scopes by `value`, to the cent. A credit is a scope below 0, and so can be the whole bid. */
function shareBid(estimate: Row<'estimates'>, scopes: ScopeValue[]): ScopeValue[] {
  const bid = preTaxTotal(estimate);
  const weights = scopes.map(scope => (bid < 0 ? -scope.value : scope.value));
  return share(bid, weights).map((value, index) => ({ name: scopes[index]!.name, value }));
}

/** By the prices that the editor stored for the scopes; none for an estimate saved without them. */
const storedPrices = (estimate: Row<'estimates'>): ScopeValue[] =>
  shareBid(
    estimate,
    Object.entries(safeJsonParse<object>(estimate.scope_totals_json, {})).map(([name, price]) => ({ name, value: num(price) })),
  );

/** By the cost of the scopes. Without a bid, the cost is the price. */
function pricesByCost(estimate: Row<'estimates'>): ScopeValue[] {
  const cost = ({ component, effectiveQty }: ComponentLine) => effectiveQty * (num(component.labour_rate) + num(component.material_rate));
  const scopes = scopesOf(estimate.id)
    .map(scope => ({ name: scope.name, lines: linesOf(scope).filter(({ component }) => Number(component.included ?? 1) !== 0) }))
    .filter(({ lines }) => lines.length > 0)
    .map(({ name, lines }) => ({ name, value: roundCents(sumOf(lines, cost)) }))
    .sort((a, b) => a.name.localeCompare(b.name));
  const isPriced = preTaxTotal(estimate) > 0 && sumOf(scopes, scope => scope.value) > 0;
  return isPriced ? shareBid(estimate, scopes) : scopes;
}

const push: Handlers<typeof billing> = {
  pushEstimateToSov: ({ estimate_id, project_id, overhead_pct, profit_pct, replace }) =>
    inTransaction(() => {
      const estimate = existing('estimates', estimate_id, `estimate ${estimate_id} not found`);
      const project = existingProject(project_id);
      if (estimate.project_id && estimate.project_id !== project.id) throw new Error('That estimate belongs to another project');
      const billed = replace ? clearBaseScope(project.id) : [];
      const markup = (1 + num(overhead_pct) / 100) * (1 + num(profit_pct) / 100);
      const scopes = scopesOf(estimate.id).toSorted((a, b) => num(a.trade.id) - num(b.trade.id));
      const stored = storedPrices(estimate);
      const prices =
        stored.length > 0 ? stored : scopes.map(scope => ({ name: scope.name, value: sumOf(linesOf(scope), pushedCost) * markup }));
      for (const { name, value } of prices) {
        const division_id = String(scopes.find(scope => scope.name === name)?.trade.id ?? '');
        addLine({ project_id, division_id, description: name, scope: name }, roundCents(value));
      }
      keepDraftBilling(project.id, billed);
      return { inserted: prices.length, total: roundCents(sumOf(prices, price => price.value)) };
    }),
};

const award: Handlers<typeof wiring> = {
  awardEstimate: id =>
    inTransaction(() => {
      const estimate = existing('estimates', id, `estimate ${id} not found`);
      if (!estimate.project_id) throw new Error('estimate has no project_id — cannot award');
      const project = existingProject(estimate.project_id);
      const stored = storedPrices(estimate).filter(scope => scope.value !== 0);
      const scopes = stored.length > 0 ? stored : pricesByCost(estimate);
      const baseTotal = sumOf(scopes, scope => scope.value);
      if (baseTotal <= 0) throw new Error('estimate has no priced scopes — cannot award');

      const billed = clearBaseScope(project.id);
      for (const scope of scopes) addLine({ project_id: project.id, description: scope.name || 'General' }, scope.value);
      keepDraftBilling(project.id, billed);
      updateRow('estimates', estimate.id, { status: 'Awarded' });
      // Of several awarded estimates, the project goes by the one last worked on.
      touchEstimate(estimate.id);
      return { project_id: project.id, estimate_id: estimate.id, sov_rows: scopes.length, total: setContractAmount(project.id, baseTotal) };
    }),
};

/** The two ways to build a schedule of values from an estimate. */
export const scheduleFromEstimate = { ...push, wiring: award };
