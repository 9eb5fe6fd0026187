import type { Saved } from '../../../contract/operation.ts';
import { daysUntil, parseIsoDate, toIsoDate } from '../../../rules/values/dates.ts';
import type { Row } from '../../../schema/tables.ts';

export type Deficiency = Row<'deficiency_items'>;
type Item = Partial<Deficiency>;

export const isDone = (item: Item | undefined): boolean => item?.status === 'Closed' || item?.status === 'Verified';

export const isDeficiencyOverdue = (item: Item, today: Date): boolean => !isDone(item) && (daysUntil(item.due_date, today) ?? 0) < 0;

/** Overdue items first, then by due date; those without one last. */
export const byUrgency = (a: Item, b: Item, today: Date): number =>
  Number(isDeficiencyOverdue(b, today)) - Number(isDeficiencyOverdue(a, today)) ||
  Number(!a.due_date) - Number(!b.due_date) ||
  (a.due_date ?? '').localeCompare(b.due_date ?? '');

/** One year of workmanship from the day the item was closed; 29 February runs to 1 March. */
export function warrantyFor(item: Item, today: Date): Saved<'warranties'> {
  const start = item.completed_date || toIsoDate(today);
  const end = parseIsoDate(start);
  end?.setFullYear(end.getFullYear() + 1);
  return {
    project_id: item.project_id,
    item_name: (item.description ?? '').slice(0, 100),
    warranty_type: 'Workmanship',
    provided_by: item.assigned_to ?? '',
    start_date: start,
    end_date: toIsoDate(end) ?? start,
    coverage: item.corrective_action ?? '',
    status: 'Active',
    notes: `Auto-created from deficiency #${item.item_number || item.id}`,
  };
}
