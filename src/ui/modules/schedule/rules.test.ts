import { expect, it } from 'vitest';
import { ganttRange, lookAhead } from './rules.ts';

it('lists a task in every week of the look-ahead that it touches', () => {
  const tasks = [
    { name: 'long', start_date: '2026-03-01', end_date: '2026-03-24' },
    { name: 'ended', start_date: '2026-03-01', end_date: '2026-03-09' },
    { name: 'one day', start_date: '2026-03-17', end_date: '' },
    { name: 'no start', start_date: '', end_date: '2026-03-12' },
  ];
  const weeks = lookAhead(tasks, new Date(2026, 2, 10, 15));
  expect(weeks.map(week => week.tasks.map(task => task.name))).toEqual([['long'], ['long', 'one day'], ['long']]);
});

it('spans the chart from two days before to two days after the tasks, in weeks from Sunday', () => {
  expect(ganttRange([{ start_date: '2026-03-05', end_date: '2026-03-13' }, { start_date: 'soon' }])).toEqual({
    start: '2026-03-03',
    end: '2026-03-15',
    days: 12,
    weeks: ['2026-03-01', '2026-03-08', '2026-03-15'],
  });
  expect(ganttRange([{ start_date: '' }])).toBeUndefined();
  expect(ganttRange([{ start_date: '2026-03-05', end_date: '9026-03-05' }])!.weeks.length).toBeLessThanOrEqual(260);
});
