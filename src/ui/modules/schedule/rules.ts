import { addDaysIso, daysBetween, parseIsoDate, shortDate, toIsoDate } from '../../../rules/values/dates.ts';
import { countOf, normalized, num, sumOf } from '../../../rules/values/values.ts';
import type { Row } from '../../../schema/tables.ts';
import type { TASK_TYPES } from './choices.ts';

export type Task = Row<'schedule_tasks'>;
type Draft = Partial<Task>;

export const taskType = (task: Draft): (typeof TASK_TYPES)[number] => (task.milestone ? 'milestone' : task.summary ? 'summary' : 'task');

export const markedName = (task: Draft): string => `${task.milestone ? '◆ ' : ''}${task.name ?? ''}`;

const BAR_COLOURS: Record<string, string> = {
  milestone: '#8b5cf6',
  summary: '#64748b',
  'not started': '#94a3b8',
  'in progress': '#3b82f6',
  completed: '#22c55e',
  'on hold': '#f59e0b',
  delayed: '#ef4444',
};

export const barColour = (task: Draft): string => BAR_COLOURS[taskType(task)] ?? BAR_COLOURS[normalized(task.status)] ?? '#3b82f6';

export function scheduleProgress(tasks: readonly Draft[]) {
  const inStatus = (status: string) => countOf(tasks, task => normalized(task.status) === status);
  const percent = Math.round(sumOf(tasks, task => num(task.pct_complete)) / (tasks.length || 1));
  return { completed: inStatus('completed'), delayed: inStatus('delayed'), percent };
}

/** "Apr 9"; "?" for a missing date. */
export function monthAndDay(value: string | null): string {
  const date = parseIsoDate(value);
  return date ? shortDate(date) : '?';
}

export interface GanttRange {
  start: string;
  end: string;
  days: number;
  /** Sundays, from the one on or before the start. */
  weeks: string[];
}

/** A mistyped year must not make thousands of weeks: beyond this count only every second, third… is listed. */
const MOST_WEEKS = 260;

/** From two days before the earliest date of the tasks to two days after the latest; none without any date. */
export function ganttRange(tasks: readonly Draft[]): GanttRange | undefined {
  const dates = tasks.flatMap(task => [task.start_date, task.end_date].flatMap(date => toIsoDate(parseIsoDate(date)) ?? [])).sort();
  if (dates.length === 0) return undefined;
  const start = addDaysIso(dates[0], -2)!;
  const days = daysBetween(dates[0], dates.at(-1))! + 4;
  const weekday = parseIsoDate(start)!.getDay();
  const weekCount = Math.floor((weekday + days) / 7) + 1;
  const step = Math.ceil(weekCount / MOST_WEEKS);
  const weeks = Array.from({ length: Math.ceil(weekCount / step) }, (_, index) => addDaysIso(start, index * step * 7 - weekday)!);
  return { start, end: addDaysIso(start, days)!, days, weeks };
}

/** Days from the start of the range to a moment, with their fraction. */
export const daysInto = ({ start }: GanttRange, now: Date): number =>
  daysBetween(start, now)! + (now.getHours() * 60 + now.getMinutes()) / 1440;

/** Three weeks from today, each with the tasks that are under way in it. A task without a start is in none. */
export const lookAhead = <Dated extends Draft>(tasks: readonly Dated[], today: Date) =>
  ['This Week', 'Next Week', 'Week After'].map((label, week) => {
    const [first, last] = [addDaysIso(today, week * 7)!, addDaysIso(today, week * 7 + 6)!];
    const overlaps = ({ start_date, end_date }: Dated) =>
      start_date && start_date.slice(0, 10) <= last && (end_date || start_date) >= first;
    return { label, first, last, tasks: tasks.filter(overlaps) };
  });
