import type { Geofence, Punch, PunchBreak, PunchPosition } from '../../contract/labour.ts';
import { toIsoDate } from '../values/dates.ts';
import { roundMoney } from '../values/money.ts';
import { num, sumOf } from '../values/values.ts';

export const DEFAULT_RADIUS = 200;
const EARTH_RADIUS = 6_371_000;
const MINUTE = 60_000;

/** Great-circle distance by the haversine formula, in whole metres. */
function distanceMetres(from: { lat: number; lon: number }, to: { lat: number; lon: number }): number {
  const radians = (degrees: number) => (degrees * Math.PI) / 180;
  const a =
    Math.sin(radians(to.lat - from.lat) / 2) ** 2 +
    Math.cos(radians(from.lat)) * Math.cos(radians(to.lat)) * Math.sin(radians(to.lon - from.lon) / 2) ** 2;
  return Math.round(EARTH_RADIUS * 2 * Math.atan2(Math.sqrt(a), Math.sqrt(1 - a)));
}

export const radiusOf = (fence: Geofence): number => fence.radius_m || DEFAULT_RADIUS;

/** Without a fence or without a position nothing is outside. */
export function checkGeofence(position: PunchPosition | null, fence: Geofence | undefined): { distance: number | null; outside: boolean } {
  if (!position || !fence) return { distance: null, outside: false };
  const distance = distanceMetres(position, fence);
  return { distance, outside: distance > radiusOf(fence) };
}

export const isOpenPunch = ({ status }: Punch): boolean => status === 'active' || status === 'on_break';

/** The local calendar day of the clock-in: a punch that runs past midnight belongs wholly to it. */
export const punchDate = ({ clock_in }: Punch): string | null => (clock_in ? toIsoDate(new Date(clock_in)) : null);

type Times = Pick<Punch, 'clock_in' | 'clock_out' | 'breaks'>;

const minutesBetween = (start: string, end: string | null | undefined, now = 0) =>
  ((end ? Date.parse(end) : now) - Date.parse(start)) / MINUTE;
const finishedBreaks = ({ breaks }: Times) => (breaks ?? []).filter(({ start, end }) => start && end);

/** What the clock shows and the labour cost is posted for: the whole time and each break are rounded down by themselves. */
export function workedMinutes({ clock_in, clock_out, breaks }: Times, now: number): number {
  if (!clock_in) return 0;
  const paused = sumOf(breaks ?? [], ({ start, end }) => (start ? Math.floor(minutesBetween(start, end, now)) : 0));
  return Math.max(0, Math.floor(minutesBetween(clock_in, clock_out, now)) - paused) || 0;
}

/** What payroll counts: the exact time less the exact breaks, rounded down once. It can differ from `workedMinutes` by a minute. */
export function payrollMinutes(punch: Times): number {
  if (!punch.clock_in || !punch.clock_out) return 0;
  const paused = sumOf(finishedBreaks(punch), ({ start, end }) => Date.parse(end!) - Date.parse(start));
  return Math.max(0, Math.floor((Date.parse(punch.clock_out) - Date.parse(punch.clock_in) - paused) / MINUTE)) || 0;
}

export const breakMinutes = (punch: Times): number =>
  sumOf(finishedBreaks(punch), ({ start, end }) => Math.floor(minutesBetween(start, end)));

/** 135 is "2h 15m". */
export function formatDuration(minutes: number): string {
  const whole = Math.max(0, minutes);
  return `${Math.floor(whole / 60)}h ${whole % 60}m`;
}

const endedBreaks = ({ breaks }: Punch, now: Date): PunchBreak[] =>
  (breaks ?? []).map(({ start, end }) => ({ start, end: end ?? now.toISOString() }));

export const startBreak = (punch: Punch, now: Date): Punch =>
  punch.status === 'on_break'
    ? punch
    : { ...punch, status: 'on_break', breaks: [...(punch.breaks ?? []), { start: now.toISOString(), end: null }] };

export const endBreak = (punch: Punch, now: Date): Punch => ({ ...punch, status: 'active', breaks: endedBreaks(punch, now) });

/** The punch after its clock-out. The hourly rate is kept only while a punch is open. */
export function closePunch(punch: Punch, position: PunchPosition | null, fence: Geofence | undefined, now: Date): Punch {
  const { hourly_rate: _rate, ...kept } = punch;
  const { distance, outside } = checkGeofence(position, fence);
  const times = { clock_in: punch.clock_in, clock_out: now.toISOString(), breaks: endedBreaks(punch, now) };
  return {
    ...kept,
    ...times,
    clock_out_lat: position?.lat,
    clock_out_lon: position?.lon,
    clock_out_distance_from_site: distance,
    clock_out_outside_geofence: outside,
    duration_mins: workedMinutes(times, now.getTime()),
    status: punch.geofence_flag || outside ? 'flagged' : 'completed',
  };
}

/** The labour cost of a closed punch; none for a flagged one, or when there is nothing to charge. */
export function punchCostEntry(punch: Punch, hourlyRate: unknown) {
  const hours = num(punch.duration_mins) / 60;
  const amount = roundMoney(hours * num(hourlyRate));
  if (punch.status === 'flagged' || amount <= 0) return undefined;
  return {
    entry_date: punchDate(punch),
    description: `Labour — ${punch.worker_name || 'Worker'} (${punch.trade || 'Trade'}) — ${hours.toFixed(2)} h`,
    scope: punch.scope ?? '',
    category: 'labour',
    amount,
    status: 'approved',
    vendor: punch.worker_name ?? '',
    notes: `Auto-posted from TimeClock entry ${punch.id}`,
  };
}
