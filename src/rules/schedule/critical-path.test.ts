import { expect, it } from 'vitest';
import { addDaysIso } from '../values/dates.ts';
import { computeCriticalPath, type LinkedTask, predecessorFinder, predecessorNamer, taskDays } from './critical-path.ts';

const task = (id: number, days: number, more: Partial<LinkedTask> = {}): LinkedTask => ({
  id,
  start_date: '2027-03-01',
  end_date: addDaysIso('2027-03-01', days - 1),
  ...more,
});

it('agrees with a network of a dozen tasks worked by hand', () => {
  // id, days, predecessors, then early start and late start from the hand calculation.
  const network: [number, number, number[], number, number][] = [
    [1, 3, [], 0, 0],
    [2, 5, [1], 3, 3],
    [3, 4, [1], 3, 11],
    [4, 7, [2], 8, 8],
    [5, 10, [3, 4], 15, 15],
    [6, 6, [5], 25, 25],
    [7, 4, [5], 25, 27],
    [8, 5, [5], 25, 26],
    [9, 8, [6, 7, 8], 31, 31],
    [10, 9, [6], 31, 34],
    [11, 4, [9], 39, 39],
    [12, 2, [10, 11], 43, 43],
  ];
  // The first predecessor is the task's own, the others are stored links.
  const tasks = network.map(([id, days, [first]]) => task(id, days, { wbs: `A.${id}`, predecessor: first ? `A.${first}` : '' }));
  const links = network.flatMap(([task_id, , before]) => before.slice(1).map(predecessor_id => ({ task_id, predecessor_id })));
  expect(computeCriticalPath(tasks.reverse(), links)).toEqual({
    critical: new Set([1, 2, 4, 5, 6, 9, 11, 12]),
    slack: new Map(network.map(([id, , , early, late]) => [id, late - early])),
    projectDuration: 45,
    cyclic: false,
    cycle: [],
  });
});

it.each([
  ['itself', [task(1, 2, { predecessor: '1' })], [1]],
  [
    'itself through others',
    // 4 follows the cycle, and 5 comes before it.
    [
      task(4, 9, { predecessor: '2' }),
      task(1, 2, { predecessor: '3' }),
      task(2, 2, { predecessor: '1' }),
      task(3, 2, { predecessor: '2' }),
      task(5, 1),
    ],
    [3, 1, 2],
  ],
])('a task that follows %s is a cycle', (_, tasks, cycle) => {
  const links = [{ task_id: 1, predecessor_id: 5 }];
  expect(computeCriticalPath(tasks, links)).toEqual({ critical: new Set(), slack: new Map(), projectDuration: 0, cyclic: true, cycle });
});

it('a predecessor names a WBS code before an id, and one that is gone is ignored', () => {
  const tasks = [task(1, 9, { predecessor: '77' }), task(2, 4, { wbs: '1' }), task(3, 2, { predecessor: '1' })];
  const path = computeCriticalPath(tasks, [{ task_id: 2, predecessor_id: 78 }]);
  expect(path).toMatchObject({ projectDuration: 9, critical: new Set([1]) });
});

it('the task that is chosen as a predecessor is the one found, whatever codes the others have', () => {
  const tasks = [task(1, 1), task(2, 1, { wbs: '1' }), task(3, 1, { wbs: '1' }), task(4, 1)];
  const texts = tasks.map(predecessorNamer(tasks));
  expect([texts, texts.map(predecessorFinder(tasks))]).toEqual([['#1', '1', '#3', '4'], tasks]);
});

it('a task without dates passes its chain on and is never critical', () => {
  const tasks = [task(1, 5), task(2, 1, { end_date: '', predecessor: '1' }), task(3, 2, { predecessor: '2' })];
  expect(computeCriticalPath(tasks)).toMatchObject({ projectDuration: 7, critical: new Set([1, 3]) });
});

it('a milestone takes no time, and neither does a bar above the tasks that is not linked', () => {
  const chain = [task(1, 5), task(2, 1, { milestone: 1, predecessor: '1' }), task(3, 2, { predecessor: '2' })];
  expect(computeCriticalPath([task(4, 90, { summary: 1 }), ...chain])).toMatchObject({ projectDuration: 7, critical: new Set([1, 2, 3]) });
  expect(computeCriticalPath([task(4, 90, { summary: 1 }), { id: 5 }])).toMatchObject({ projectDuration: 0, critical: new Set() });
  expect(computeCriticalPath([task(4, 9, { summary: 1 }), task(1, 5, { predecessor: '4' })]).projectDuration).toBe(14);
});

it.each([
  ['2027-03-13', '2027-03-15', 3],
  ['2027-03-13', '2027-03-01', 1],
  ['2027-03-13', 'soon', 0],
])('%s to %s lasts %i days', (start_date, end_date, days) => {
  expect(taskDays({ start_date, end_date })).toBe(days);
});
