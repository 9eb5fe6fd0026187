import { expect, test } from 'vitest';
import { projectSchedule } from './print.ts';

const task = (start_date: string | null, end_date: string | null, more = {}) => ({
  wbs: '1',
  name: 'Frame',
  milestone: 0,
  summary: 0,
  duration: 5,
  start_date,
  end_date,
  pct_complete: 10,
  status: '',
  ...more,
});
const bars = (document: string) =>
  [...document.matchAll(/<i class="(bar|milestone)" style="([^"]*)"/g)].map(found => `${found[1]} ${found[2]}`);

test('bars lie where their dates are, from two days before the first to two days after the last', () => {
  const now = new Date(2026, 2, 4);
  const made = projectSchedule({
    settings: {},
    now,
    tasks: [task('2026-03-02', '2026-03-06'), task('2026-03-02', '2026-03-02', { milestone: 1 }), task(null, '2026-03-06')],
  });
  expect(bars(made)).toEqual(['bar left:25.00%;background:#3b82f6;width:62.50%', 'milestone left:25.00%;background:#8b5cf6']);
  expect(made.match(/class="today" style="left:50\.00%"/g)).toHaveLength(3);
  expect(projectSchedule({ settings: {}, now: new Date(2027, 0, 1), tasks: [task('2026-03-02', '2026-03-06')] })).not.toContain(
    'class="today"',
  );
});

test('without dates there is no chart, and the tasks are still listed', () => {
  const made = projectSchedule({ settings: {}, tasks: [task(null, null)] });
  expect(made).not.toContain('Gantt Chart');
  expect(made).toContain('not started');
});
