import { expect, it } from 'vitest';
import { bidAlerts, taskAlerts } from './alerts.ts';

const at = (hour: number) => new Date(2026, 4, 12, hour);

it('notifies of overdue and due tasks, and in the late afternoon of urgent ones for tomorrow', () => {
  const tasks = [
    { text: 'Call the inspector', dueDate: '2026-05-10' },
    { text: 'Order anchors', dueDate: '2026-05-12', priority: 'high' },
    { text: 'Send claim', dueDate: '2026-05-13', priority: 'high' },
    { text: 'Long done', dueDate: '2026-05-01', done: true },
    { text: 'Some day' },
  ];
  const morning = taskAlerts(tasks, at(10));
  expect(morning.map(({ title, body }) => [title, body])).toEqual([
    ['1 overdue task', 'Oldest: "Call the inspector" (2026-05-10)'],
    ['1 task due today', '1 marked high priority'],
  ]);
  const evenings = [15, 16, 18, 19].map(hour => taskAlerts(tasks, at(hour)).some(({ id }) => id === 'tomorrow-high'));
  expect(evenings).toEqual([false, true, true, false]);
});

it('reminds of active bids a week, three days and a day ahead, and on the day', () => {
  const bid = (id: number, bid_due_date: string, status = 'Active') => ({
    id,
    bid_due_date,
    status,
    project_name: 'School',
    estimated_value: 540_000,
  });
  const alerts = bidAlerts(
    [bid(1, '2026-05-19'), bid(2, '2026-05-14'), bid(3, '2026-05-12T09:00'), bid(4, '2026-05-12', 'Won'), bid(5, '')],
    '2026-05-12',
  );
  expect(alerts.map(({ title, body }) => [title, body])).toEqual([
    ['Bid due TODAY', 'School · $540,000'],
    ['Bid due in 7 days', 'School · $540,000'],
  ]);
});
