import { expect, test } from 'vitest';
import { dayLabel, dueCount, dueText, groupTasks, type Task, tasksOf } from './my-day.ts';

const TODAY = '2026-01-22';
const task = (id: number, dueDate?: string, more: Partial<Task> = {}): Task => ({
  id,
  text: `${id}`,
  done: false,
  createdAt: '',
  dueDate,
  ...more,
});

test('open tasks are grouped by due date', () => {
  const tasks = [
    task(1, '2026-01-30'),
    task(2, '2026-01-29'),
    task(3, '2026-01-23'),
    task(4, TODAY),
    task(5),
    task(6, '2026-01-21'),
    task(7, TODAY, { done: true }),
    task(8, '2026-01-23'),
  ];
  expect(groupTasks(tasks, TODAY).map(group => [group.title, group.subtitle, group.tasks.map(one => one.id)])).toEqual([
    ['Overdue', undefined, [6]],
    ['Today', undefined, [4]],
    ['Anytime', undefined, [5]],
    ['Tomorrow', '2026-01-23', [3, 8]],
    ['Jan 29', '2026-01-29', [2]],
    ['Later', undefined, [1]],
  ]);
  expect(dueCount(tasks, [], TODAY)).toBe(3);
});

test.each([
  [undefined, 'Anytime'],
  ['2026-01-19', '3d overdue'],
  ['2026-01-21', 'Yesterday'],
  ['2026-01-24', 'Sat'],
  ['2026-02-14', 'Feb 14'],
])('%s is called %s', (date, label) => {
  expect(dayLabel(date, TODAY)).toBe(label);
});

test('a day lists open and urgent tasks first; dates in another year show the year', () => {
  const tasks = [task(1, TODAY, { done: true, priority: 'high' }), task(2, TODAY), task(3, TODAY, { priority: 'high' }), task(4)];
  expect(tasksOf(tasks, TODAY).map(one => one.id)).toEqual([3, 2, 1]);
  expect([dueText('2025-12-31', TODAY), dueText('2026-12-31', TODAY)]).toEqual(["Dec 31 '25", 'Dec 31']);
});
