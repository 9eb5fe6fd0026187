import { deadlineBands, dueBand } from '../../../rules/law/deadlines.ts';
import { daysUntil } from '../../../rules/values/dates.ts';
import type { Row } from '../../../schema/tables.ts';
import type { Tone } from '../../kit/data/choices.ts';

export type Unit = Row<'equipment'>;
export type Maintenance = Row<'equipment_pm'>;

export function dueLabel(date: string | null | undefined, today: Date): { text: string; tone: Tone } {
  switch (dueBand(date, today, deadlineBands.papers)) {
    case 'past':
      return { text: `OVERDUE ${date}`, tone: 'red' };
    case 'soon':
      return { text: `${daysUntil(date, today)}d — ${date}`, tone: 'yellow' };
    case 'later':
      return { text: String(date), tone: 'green' };
    default:
      return { text: '—', tone: 'gray' };
  }
}

/** Service, insurance or certification falls due within 30 days, or is overdue. */
export const needsService = (unit: Partial<Unit>, today: Date): boolean =>
  [unit.next_service_date, unit.insurance_expiry, unit.certification_expiry].some(
    date => (dueBand(date, today, deadlineBands.papers) ?? 'later') !== 'later',
  );

export const isOverdueMaintenance = (entry: Partial<Maintenance>, today: Date): boolean =>
  !entry.completed_date && (daysUntil(entry.scheduled_date, today) ?? 0) < 0;

/** The form has one field for the hours meter, which it keeps in `scheduled_hours`; for work that is done it is stored as `completed_hours`. */
export const maintenanceRow = (entry: Partial<Maintenance>): Partial<Maintenance> =>
  entry.completed_date ? { ...entry, scheduled_hours: null, completed_hours: entry.scheduled_hours } : entry;

export const hoursAtService = (entry: Partial<Maintenance>) => (entry.completed_date ? entry.completed_hours : entry.scheduled_hours);
