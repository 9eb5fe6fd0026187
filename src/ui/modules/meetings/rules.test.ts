import { expect, it } from 'vitest';
import { currentMeeting, isActionOverdue, meetingFigures } from './rules.ts';

it('counts meetings from the first of the month, and finds the next one from today on', () => {
  const meetings = [
    { date: '2026-04-02', status: 'Scheduled' },
    { date: '2026-03-20', status: 'Scheduled' },
    { date: '2026-03-12', status: 'Cancelled' },
    { date: '2026-03-10', status: 'Scheduled' },
    { date: '2026-02-28', status: 'Completed' },
  ];
  const items = [{ status: 'Open' }, { status: 'In Progress' }, { status: 'Deferred' }];
  expect(meetingFigures(meetings, items, '2026-03-10').map(({ value }) => value)).toEqual([5, 4, 2, '2026-03-10']);
  expect(meetingFigures(meetings, items, '2026-03-11').at(-1)).toMatchObject({ value: '2026-03-20' });
});

it.each([
  ['2026-03-15', '2026-03-12'],
  ['2026-03-12', '2026-03-12'],
  ['2026-01-01', '2026-03-05'],
])('an item typed on %s belongs to the meeting of %s', (today, date) => {
  const meetings = ['2026-04-02', '2026-03-12', '2026-03-05'].map(date => ({ date }));
  const cancelled = { date: '2026-03-14', status: 'Cancelled' };
  expect(currentMeeting(meetings.toSpliced(1, 0, cancelled), today)).toEqual({ date });
});

it.each([
  ['Open', '2026-03-09', true],
  ['Open', '2026-03-10', false],
  ['Open', '', false],
  ['Deferred', '2026-03-09', false],
])('%s and due %s: overdue is %s', (status, due_date, overdue) =>
  expect(isActionOverdue({ status, due_date }, '2026-03-10')).toBe(overdue),
);
