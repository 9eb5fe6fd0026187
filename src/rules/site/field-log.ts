import type { Row } from '../../schema/tables.ts';
import { roundMoney } from '../values/money.ts';
import { plural } from '../values/text.ts';
import { num } from '../values/values.ts';

type Day = Partial<Row<'field_logs'>>;

export const crewHours = (day: Day): number => num(day.workforce_count) * num(day.hours_worked);
export const labourAmount = (day: Day): number => roundMoney(crewHours(day) * num(day.hourly_rate));

/** Stands in the notes of a day's cost entry, and is the only link between the two. */
export const fieldLogCostMarker = (date: string): string => `[FieldLog:${date}]`;

/** The labour cost of a day; none while workers, hours or rate are missing. */
export function fieldLogCostEntry(day: Day & { date: string }) {
  const amount = labourAmount(day);
  if (amount <= 0) return undefined;
  return {
    entry_date: day.date,
    description: `Field crew labour — ${plural(num(day.workforce_count), 'worker')} × ${num(day.hours_worked)}h`,
    category: 'labour',
    amount,
    status: 'approved',
    notes: `${fieldLogCostMarker(day.date)} Auto-posted from Field Log on ${day.date}`,
  };
}

/** Whether a cost entry still has the description that `fieldLogCostEntry` gave it, and not one typed in Cost Control. */
export const isPostedText = (description: string | null | undefined): boolean =>
  /^Field crew labour — \S+ workers? × \S+h$/.test(description ?? '');
