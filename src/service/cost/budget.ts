import type { BudgetLine, cost } from '../../contract/cost.ts';
import type { Handlers, Saved } from '../../contract/operation.ts';
import { rollUpBudget } from '../../rules/cost/costs.ts';
import { inTransaction, rows } from '../core/database.ts';
import { upsert } from '../core/writer.ts';

/** The budget lines with their change orders, cost, commitments and revised budget as they are now. */
export function budgetOf(project: number): BudgetLine[] {
  const lines = rows<BudgetLine>('select * from masterformat_budget where project_id = ? order by division_id, id', project);
  if (lines.length === 0) return [];
  return rollUpBudget(
    lines,
    rows('select scope, division_id, type, co_value, status from change_orders where project_id = ?', project),
    rows(
      `select scope, division_id, status, category, sum(amount) as amount from cost_entries where project_id = ?
       group by scope, division_id, status, category`,
      project,
    ),
    rows('select id, scope, division_id, amount, commitment_amount, status from purchase_orders where project_id = ?', project),
    rows(
      'select id, trade, division_id, contract_value, approved_cos, revised_contract, status from subcontractors where project_id = ?',
      project,
    ),
  );
}

/** What transfers have moved is theirs to write: a form that was loaded before a transfer must not take it back. */
function saveLine({ transfer_adj: _, ...line }: Saved<'masterformat_budget'>) {
  return upsert('masterformat_budget', line, line.id);
}

export const budget: Handlers<typeof cost, 'getBudget' | 'saveBudget' | 'saveBudgetBatch'> = {
  getBudget: budgetOf,
  saveBudget: saveLine,
  saveBudgetBatch(lines) {
    if (!Array.isArray(lines) || lines.length === 0) return { ok: true, count: 0 };
    inTransaction(() => lines.forEach(saveLine));
    return { ok: true, count: lines.length };
  },
};
