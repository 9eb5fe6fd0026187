import { addDaysIso, exactDateAnd24HourTime, parseIsoDate, storedMoment } from '../../../rules/values/dates.ts';
import type { Row } from '../../../schema/tables.ts';
import type { CsvColumn } from '../../kit/index.ts';

export type Entry = Row<'audit_log'>;

export const PAGE = 100;
const DAYS_SHOWN = 30;

export interface AuditFilters {
  search: string;
  user: string;
  action: string;
  module: string;
  /** Local days; an empty text leaves that end open. */
  from: string;
  to: string;
}

export const startFilters = (today: string): AuditFilters => ({
  search: '',
  user: '',
  action: '',
  module: '',
  from: addDaysIso(today, -DAYS_SHOWN) ?? '',
  to: today,
});

const holds = (value: unknown, typed: string) =>
  String(value ?? '')
    .toLowerCase()
    .includes(typed.toLowerCase());

export function filterEntries(entries: readonly Entry[], { search, user, action, module, from, to }: AuditFilters): Entry[] {
  const earliest = parseIsoDate(from)?.getTime() ?? Number.NEGATIVE_INFINITY;
  const end = parseIsoDate(addDaysIso(to, 1))?.getTime() ?? Number.POSITIVE_INFINITY;
  return entries.filter(entry => {
    const moment = storedMoment(entry.timestamp).getTime();
    return (
      (!action || entry.action === action) &&
      (!module || entry.module === module) &&
      holds(entry.user_name, user) &&
      !(moment < earliest || moment >= end) &&
      [entry.module, entry.action, entry.user_name, entry.table_name, entry.field_name, entry.record_id].some(value => holds(value, search))
    );
  });
}

export const newestFirst = (entries: readonly Entry[]): Entry[] =>
  entries
    .map(entry => ({ entry, moment: storedMoment(entry.timestamp).getTime() || 0 }))
    .sort((a, b) => b.moment - a.moment)
    .map(({ entry }) => entry);

/** The local time of an entry; an unreadable timestamp as it is stored. */
export function timeText(stored: unknown): string {
  const text = String(stored ?? '');
  const moment = storedMoment(text);
  return exactDateAnd24HourTime(Number.isNaN(moment.getTime()) ? text : moment);
}

export const cut = (value: string | null, length = 40): string =>
  !value ? '—' : value.length > length ? `${value.slice(0, length)}…` : value;

/** Every stored field of an entry; with the hashes, an auditor can verify the chain without the program. */
export const PAPER: CsvColumn<Entry>[] = [
  { label: 'ID', value: entry => entry.id },
  { label: 'Timestamp', value: entry => entry.timestamp },
  { label: 'User', value: entry => entry.user_name },
  { label: 'Action', value: entry => entry.action },
  { label: 'Project ID', value: entry => entry.project_id },
  { label: 'Module', value: entry => entry.module },
  { label: 'Table', value: entry => entry.table_name },
  { label: 'Record ID', value: entry => entry.record_id },
  { label: 'Field', value: entry => entry.field_name },
  { label: 'Old Value', value: entry => entry.old_value },
  { label: 'New Value', value: entry => entry.new_value },
  { label: 'Chain Hash', value: entry => entry.chain_hash },
];
