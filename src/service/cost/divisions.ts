import type { Id } from '../../contract/operation.ts';
import { type BudgetLineFields, divisionForScope } from '../../rules/cost/costs.ts';
import { rows } from '../core/database.ts';

interface Placed {
  project_id?: Id | null;
  scope?: string | null;
  division_id?: string | null;
}

export const budgetScopes = (project: Id | null | undefined) =>
  rows<BudgetLineFields>('select scope, division_id from masterformat_budget where project_id = ? order by division_id, id', project);

/** A cost or change order reaches its budget line by scope and division, so one without a division takes that of its scope. */
export function withDivision<Record extends Placed>(record: Record, stored?: Placed): Record {
  const { project_id, scope, division_id } = { ...stored, ...record };
  const division = !division_id && scope && divisionForScope(scope, budgetScopes(project_id));
  return division ? { ...record, division_id: division } : record;
}
