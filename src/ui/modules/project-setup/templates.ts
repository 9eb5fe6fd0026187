import type { Id } from '../../../contract/operation.ts';
import { safeJsonParse } from '../../../rules/values/values.ts';
import type { Row } from '../../../schema/tables.ts';
import { api } from '../../api.ts';
import { act, dataOf, toast } from '../../kit/index.ts';
import type { Draft } from './rules.ts';

export type Template = Row<'project_templates'>;

interface Structure {
  budget: Pick<Row<'masterformat_budget'>, 'scope' | 'description' | 'division_id' | 'division_name' | 'original_budget'>[];
  values: Pick<Row<'schedule_of_values'>, 'division_id' | 'description' | 'scheduled_value'>[];
  phases: Pick<Row<'schedule_tasks'>, 'name' | 'duration' | 'level' | 'wbs'>[];
}

export const structureOf = ({ budget_lines, sov_lines, schedule_phases }: Template): Structure => ({
  budget: safeJsonParse(budget_lines),
  values: safeJsonParse(sov_lines),
  phases: safeJsonParse(schedule_phases),
});

/** What a project takes over from its template before it is saved. */
export function templateFields(template: Template): Draft {
  const { trade_type, province, currency, labour_type, tax_rate, holdback_rate, wsib_rate, labour_rate } = template;
  const holdback_pct = holdback_rate === null ? null : Number((holdback_rate * 100).toFixed(4));
  const given = { trade_type, province, currency, labour_type, tax_rate, holdback_rate, holdback_pct, wsib_rate, labour_rate };
  return Object.fromEntries(Object.entries(given).filter(([, value]) => value !== null && value !== ''));
}

/** Each list is written only if the project has none yet, so that a retry creates no duplicates. */
async function copyStructure(project_id: Id, template: Template): Promise<void> {
  const { budget, values, phases } = structureOf(template);
  if (budget.length > 0 && (await dataOf(api.getBudget(project_id))).length === 0) {
    const lines = budget.map(line => ({
      ...line,
      project_id,
      revised_budget: line.original_budget,
      forecast_cost: line.original_budget,
    }));
    await dataOf(api.saveBudgetBatch(lines));
  }
  if (values.length > 0 && (await dataOf(api.getSOV(project_id))).length === 0) {
    await dataOf(api.saveSOV({ project_id, rows: values }));
  }
  const existingTasks = phases.length > 0 ? (await dataOf(api.getScheduleTasks(project_id))).length : 0;
  for (const phase of phases.slice(existingTasks)) {
    await dataOf(api.saveScheduleTask({ ...phase, project_id, remaining_duration: phase.duration }));
  }
}

/** Gives a new project the budget lines, schedule of values and phases of its template. */
export async function applyTemplate(project: Id, template: Template): Promise<void> {
  const failed = (reason: string) => {
    toast.error(`The structure of "${template.name}" was not copied: ${reason}`, {
      duration: 15_000,
      action: { label: 'Try again', onClick: () => void applyTemplate(project, template) },
    });
    return '';
  };
  await act(() => copyStructure(project, template), { failed });
}
