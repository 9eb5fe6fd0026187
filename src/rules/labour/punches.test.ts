import { expect, it } from 'vitest';
import type { Punch } from '../../contract/labour.ts';
import { checkGeofence, closePunch, formatDuration, payrollMinutes, punchCostEntry, workedMinutes } from './punches.ts';

const local = (time: string) => new Date(`2026-04-09T${time}`).toISOString();
const fence = { lat: 43.65, lon: -79.38, radius_m: 111 };
const inside = { lat: 43.651, lon: -79.38 };
const outside = { lat: 43.65101, lon: -79.38 };
const open: Punch = {
  id: 1,
  worker_name: 'Luc',
  trade: 'Carpenter',
  status: 'active',
  hourly_rate: 40,
  clock_in: local('08:00:30'),
  breaks: [{ start: local('12:00:50'), end: local('12:31:20') }],
};
const evening = new Date(local('16:30:10'));

it('a position on the fence is inside, a metre further is outside', () => {
  expect(checkGeofence(inside, fence)).toEqual({ distance: 111, outside: false });
  expect(checkGeofence(outside, fence)).toEqual({ distance: 112, outside: true });
  expect(checkGeofence(null, fence)).toEqual({ distance: null, outside: false });
});

it('a closed punch is priced by its worked minutes and keeps no rate', () => {
  const closed = closePunch(open, inside, fence, evening);
  expect(closed).toMatchObject({ status: 'completed', duration_mins: 479 });
  expect(closed).not.toHaveProperty('hourly_rate');
  expect(formatDuration(479)).toBe('7h 59m');
  expect(punchCostEntry(closed, 40)).toMatchObject({
    amount: 319.33,
    entry_date: '2026-04-09',
    description: 'Labour — Luc (Carpenter) — 7.98 h',
  });
  expect(punchCostEntry({ ...closed, duration_mins: 30 }, 20.15)).toMatchObject({ amount: 10.08 });
  expect(punchCostEntry(closed, 0)).toBeUndefined();
});

it.each([
  ['in', { ...open, geofence_flag: true }, inside],
  ['out', open, outside],
])('a punch that was clocked %s outside the fence ends flagged and costs nothing', (_when, punch, position) => {
  const closed = closePunch(punch, position, fence, evening);
  expect(closed.status).toBe('flagged');
  expect(punchCostEntry(closed, 40)).toBeUndefined();
});

it('a break that still runs ends with the clock-out', () => {
  const closed = closePunch({ ...open, status: 'on_break', breaks: [{ start: local('16:00:10'), end: null }] }, null, fence, evening);
  expect([closed.duration_mins, payrollMinutes(closed)]).toEqual([479, 479]);
});

it('the clock rounds each span down, payroll only the result', () => {
  const punch = {
    clock_in: local('08:00:00'),
    clock_out: local('09:00:00'),
    breaks: [{ start: local('08:10:00'), end: local('08:20:40') }],
  };
  expect([workedMinutes(punch, 0), payrollMinutes(punch)]).toEqual([50, 49]);
});

it('a night shift over the change of clocks counts the hours really worked', () => {
  expect(payrollMinutes({ clock_in: '2026-03-07T23:00:00-05:00', clock_out: '2026-03-08T07:00:00-04:00' })).toBe(7 * 60);
});
