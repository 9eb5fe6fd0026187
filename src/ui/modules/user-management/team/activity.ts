import { shortDate } from '../../../../rules/values/dates.ts';
import { idInWords } from '../../../../rules/values/text.ts';
import type { CsvColumn } from '../../../kit/index.ts';
import type { MemberActivity } from '../../../shell/index.ts';

export const ACTIVITY_PERIODS = [7, 14, 30, 90];

export type SortKey = 'fullName' | 'lastLoginAt' | 'lastActivityAt' | 'totalEvents' | 'modulesUsed';
export interface Sorting {
  key: SortKey;
  down: boolean;
}

/** A stable sort: numbers numerically, texts by character code. */
export function sortedActivity(rows: readonly MemberActivity[], { key, down }: Sorting): MemberActivity[] {
  const isNumber = key === 'totalEvents' || key === 'modulesUsed';
  const value = (row: MemberActivity) => (isNumber ? Number(row[key] ?? 0) : (row[key] ?? ''));
  return [...rows].sort((a, b) => {
    const [left, right] = down ? [value(b), value(a)] : [value(a), value(b)];
    return left < right ? -1 : left > right ? 1 : 0;
  });
}

const events = (row: MemberActivity) => row.totalEvents ?? 0;
export const mostEvents = (rows: readonly MemberActivity[]): number => Math.max(1, ...rows.map(events));

export function activityFigures(rows: readonly MemberActivity[]) {
  const top = rows.find(row => events(row) === Math.max(...rows.map(events)));
  const modules = rows.reduce((sum, row) => sum + (row.modulesUsed ?? 0), 0);
  return {
    active: rows.filter(row => events(row) > 0).length,
    mostActive: top?.fullName || top?.email || '—',
    topEvents: top ? events(top) : 0,
    averageModules: (rows.length > 0 ? modules / rows.length : 0).toFixed(1),
  };
}

/** The columns of the exported file. */
export const activityPaper = (days: number): CsvColumn<MemberActivity>[] => [
  { label: 'Name', value: row => row.fullName },
  { label: 'Email', value: row => row.email },
  { label: 'Last Login', value: row => shortDate(row.lastLoginAt) },
  { label: 'Last Activity', value: row => shortDate(row.lastActivityAt) },
  { label: `Events (${days}d)`, value: events },
  { label: 'Modules Used', value: row => row.modulesUsed ?? 0 },
  { label: 'Modules List', value: row => (row.modulesList ?? []).map(idInWords).join('; ') },
];
