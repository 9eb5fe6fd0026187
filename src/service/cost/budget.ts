import type { BudgetLine, cost, LineCost } from '../../contract/cost.ts';
import type { Handlers, Id, Saved } from '../../contract/operation.ts';
import { replacedLines, rollUpBudget } from '../../rules/cost/budget.ts';
import { linePercent, projectProgress } from '../../rules/cost/earned-value.ts';
import { roundCents } from '../../rules/values/money.ts';
import { SQL_CO_APPROVED, SQL_COST_ACTUAL } from '../../rules/values/statuses.ts';
import { num, scopeKey, sumOf } from '../../rules/values/values.ts';
import { contractOf, setContractAmount } from '../billing/contract-value.ts';
import { inTransaction, rowById, rows } from '../core/database.ts';
import { assertValidValues, upsert } from '../core/writer.ts';
import { existingProject } from '../projects/existing.ts';

/** For sums of actual cost. Left to itself, SQLite takes a covering index and tests every entry, which is ten times as slow. */
export const INDEXED_ACTUAL_COSTS = 'cost_entries indexed by idx_cost_entries_actual';

/** The actual cost of a project as one approved entry for each scope and division. */
export const actualCostsByLine = (project: Id): LineCost[] =>
  rows(
    `select division_id, scope, 'approved' as status, total(amount) as amount from cost_entries
     where project_id = ? and ${SQL_COST_ACTUAL} group by division_id, scope`,
    project,
  );

export const actualCostOf = (project: Id): number => roundCents(sumOf(actualCostsByLine(project), line => num(line.amount)));

/** The budget lines with their change orders, cost, commitments and revised budget as they are now. */
export function budgetOf(project: number): BudgetLine[] {
  const lines = rows<BudgetLine>('select * from masterformat_budget where project_id = ? order by division_id, id', project);
  if (lines.length === 0) return [];
  return rollUpBudget(
    lines,
    rows('select scope, division_id, type, co_value, status from change_orders where project_id = ?', project),
    actualCostsByLine(project),
    rows('select id, scope, division_id, amount, commitment_amount, status from purchase_orders where project_id = ?', project),
    rows(
      'select id, trade, division_id, contract_value, approved_cos, revised_contract, status from subcontractors where project_id = ?',
      project,
    ),
  );
}

/** How much of a project is done, 0 to 1: that of `budgetOf`, without reading costs and commitments. */
export const progressOf = (project: Id): number =>
  projectProgress(
    rollUpBudget(
      rows<BudgetLine>(
        `select scope, division_id, original_budget, transfer_adj, total_qty, completed_qty, percent_complete
         from masterformat_budget where project_id = ? order by division_id, id`,
        project,
      ),
      rows(`select scope, division_id, type, co_value, status from change_orders where project_id = ? and ${SQL_CO_APPROVED}`, project),
      [],
      [],
      [],
    ),
  );

/** One computer may correct the total quantity while another types what is done. The screens round the percentage to one or two places. */
function percentByQuantity(line: Saved<'masterformat_budget'>): Saved<'masterformat_budget'> {
  if (!('total_qty' in line || 'completed_qty' in line)) return {};
  const percent = linePercent({ ...(line.id && rowById('masterformat_budget', line.id)), ...line });
  return Math.abs(percent - num(line.percent_complete)) < 0.1 ? {} : { percent_complete: roundCents(percent) };
}

/** Only transfers write the transferred amounts: a form loaded before a transfer must not undo it. */
const saveLine = ({ transfer_adj: _, ...line }: Saved<'masterformat_budget'>) =>
  upsert('masterformat_budget', { ...line, ...percentByQuantity(line) }, line.id);

export const budget: Handlers<typeof cost> = {
  getBudget: budgetOf,
  saveBudget: saveLine,
  saveBudgetBatch(lines) {
    if (!Array.isArray(lines) || lines.length === 0) return { ok: true, count: 0 };
    inTransaction(() => lines.forEach(saveLine));
    return { ok: true, count: lines.length };
  },

  /**
   * A line of the same scope takes the new amount and keeps its division and its progress. An agreed contract stays: the pushed estimate
   * may be an extra.
   */
  pushEstimateToBudget: ({ projectId, lines = [], contractValue }) =>
    inTransaction(() => {
      existingProject(projectId);
      assertValidValues('projects', { contract_value: contractValue });
      const replaced = replacedLines(
        rows<Pick<BudgetLine, 'id' | 'scope'>>('select id, scope from masterformat_budget where project_id = ?', projectId),
      );
      let inserted = 0;
      for (const { scope = null, description, original_budget = 0, division_id, division_name } of lines) {
        const id = replaced.get(scopeKey(scope))?.id;
        const pushed = { description: description || scope, original_budget };
        if (id) saveLine({ id, ...pushed });
        else {
          const placed = { project_id: projectId, scope, division_id: division_id ?? '', division_name: division_name ?? '' };
          replaced.set(scopeKey(scope), { ...saveLine({ ...placed, ...pushed, forecast_cost: null }), scope });
          inserted += 1;
        }
      }
      if (num(contractValue) > 0 && !contractOf(projectId).isAgreed) setContractAmount(projectId, num(contractValue));
      return { inserted, updated: lines.length - inserted };
    }),
};
