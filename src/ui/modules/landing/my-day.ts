import { addDaysIso, daysUntil, parseIsoDate, shortDate, shortWeekday } from '../../../rules/values/dates.ts';
import { groupBy } from '../../../rules/values/values.ts';
import { stored } from '../../kit/index.ts';
import type { AlertRow } from './alerts.ts';

/** The day planner is stored on this computer only. Its desktop notifications read the same store. */
const KEY = 'hbk:my-day-v1';
const DISMISSED = 'hbk:my-day-auto-dismissed';

export interface Task {
  /** Creation time, in epoch milliseconds. */
  id: number;
  text: string;
  done: boolean;
  createdAt: string;
  dueDate?: string;
  priority?: 'high';
}

export interface MyDay {
  /** The newest first. */
  tasks: Task[];
  notes: string;
  /** The day on which the planner was first used. */
  lastReset: string;
}

export function readMyDay(today: string): MyDay {
  const kept = stored.get<Partial<MyDay> | null>(KEY, null);
  const { tasks, notes } = kept ?? {};
  return { lastReset: today, ...kept, tasks: Array.isArray(tasks) ? tasks : [], notes: typeof notes === 'string' ? notes : '' };
}
export const keepMyDay = (day: MyDay): void => stored.set(KEY, day);

/** The alerts that the user has dismissed until tomorrow. */
export function dismissedAlerts(today: string): string[] {
  const { date, ids } = stored.get<{ date?: string; ids?: string[] } | null>(DISMISSED, null) ?? {};
  return date === today && Array.isArray(ids) ? ids : [];
}
export const keepDismissed = (today: string, ids: string[]): void => stored.set(DISMISSED, { date: today, ids });

export const openTasks = (tasks: readonly Task[]): Task[] => tasks.filter(task => !task.done);

/** Today's items: tasks that are due or undated, and alerts not dismissed. */
export const dueCount = (tasks: readonly Task[], alerts: readonly AlertRow[], today: string): number =>
  openTasks(tasks).filter(task => !task.dueDate || task.dueDate <= today).length + alerts.length;

/** "Today", "Tomorrow", "Thu", "3d overdue", "Jan 14" */
export function dayLabel(date: string | undefined, today: string): string {
  if (!date) return 'Anytime';
  const days = daysUntil(date, today) ?? 0;
  const near: Record<number, string> = { [-1]: 'Yesterday', 0: 'Today', 1: 'Tomorrow' };
  if (days in near) return near[days]!;
  if (days < 0) return `${-days}d overdue`;
  return days < 7 ? shortWeekday(date) : shortDate(date);
}

/** "Dec 31", and "Dec 31 '25" in another year. */
export function dueText(date: string, today: string): string {
  const text = shortDate(date);
  return date.slice(0, 4) === today.slice(0, 4) ? text : `${text} '${date.slice(2, 4)}`;
}

interface TaskGroup {
  title: string;
  subtitle?: string;
  tone: 'red' | 'yellow' | 'gray' | 'blue' | 'indigo';
  tasks: Task[];
}

/** The open tasks by when they are due. */
export function groupTasks(tasks: readonly Task[], today: string): TaskGroup[] {
  const week = addDaysIso(today, 7)!;
  const groups = groupBy(openTasks(tasks), ({ dueDate }) => {
    if (!dueDate) return 'Anytime';
    if (dueDate < today) return 'Overdue';
    return dueDate === today ? 'Today' : dueDate <= week ? dueDate : 'Later';
  });
  const group = (title: string, tone: TaskGroup['tone']): TaskGroup => ({ title, tone, tasks: groups.get(title) ?? [] });
  const days = [...groups.keys()].filter(key => parseIsoDate(key)).sort();
  return [
    group('Overdue', 'red'),
    group('Today', 'yellow'),
    group('Anytime', 'gray'),
    ...days.map((day): TaskGroup => ({ title: dayLabel(day, today), subtitle: day, tone: 'blue', tasks: groups.get(day)! })),
    group('Later', 'indigo'),
  ].filter(one => one.tasks.length > 0);
}

/** The tasks of one day: urgent ones first, completed ones last. */
export const tasksOf = (tasks: readonly Task[], day: string): Task[] =>
  tasks
    .filter(task => task.dueDate === day)
    .sort((a, b) => Number(a.done) - Number(b.done) || Number(b.priority === 'high') - Number(a.priority === 'high'));
