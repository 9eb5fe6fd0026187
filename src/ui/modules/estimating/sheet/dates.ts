/** Functions that count days. The library's own count milliseconds of local time, and are a day off across a clock change. */
import { dayNumberOf, errors, type Operand, readDate, single, toMatrix, toNumber, utcDateOf } from './values.ts';

const LAST_DAY = 2_958_465;

function dayOf(operand: Operand): number {
  const day = Math.floor(toNumber(single(operand)));
  if (day < 0 || day > LAST_DAY) throw errors.num;
  return day;
}

/** Day 0 was a Saturday. */
function workdayTest(holidays: Operand): (day: number) => boolean {
  const daysOff = new Set(toMatrix(holidays).flat().map(dayOf));
  return day => day % 7 > 1 && !daysOff.has(day);
}

export const DATE_FUNCTIONS: Record<string, (...args: Operand[]) => Operand> = {
  DATE(...parts) {
    const [year, month, day] = parts.map(part => Math.trunc(toNumber(single(part))));
    return dayOf(dayNumberOf(Date.UTC(year < 1900 ? year + 1900 : year, month - 1, day)));
  },
  DATEVALUE: text => readDate(String(single(text)).trim()) ?? errors.value,
  DAYS: (end, start) => dayOf(end) - dayOf(start),
  DATEDIF(start, end, unit) {
    const [from, to] = [start, end].map(day => utcDateOf(dayOf(day)));
    if (from > to) throw errors.num;
    const months =
      (to.getUTCFullYear() - from.getUTCFullYear()) * 12 +
      to.getUTCMonth() -
      from.getUTCMonth() -
      Number(to.getUTCDate() < from.getUTCDate());
    const results: Record<string, number> = { D: dayOf(end) - dayOf(start), M: months, Y: Math.floor(months / 12), YM: months % 12 };
    return results[String(single(unit)).toUpperCase()] ?? errors.num;
  },
  /** Week 1 holds January 1. Weeks begin on Sunday, or with type 2 on Monday. */
  WEEKNUM(date, type = 1) {
    const firstWeekday = toNumber(single(type));
    if (firstWeekday !== 1 && firstWeekday !== 2) throw errors.num;
    const weekOf = (day: number) => Math.floor((day - firstWeekday) / 7);
    return weekOf(dayOf(date)) - weekOf(dayNumberOf(Date.UTC(utcDateOf(dayOf(date)).getUTCFullYear(), 0, 1))) + 1;
  },
  NETWORKDAYS(start, end, holidays = null) {
    const [from, to] = [dayOf(start), dayOf(end)];
    const isWorkday = workdayTest(holidays);
    let count = 0;
    for (let day = Math.min(from, to); day <= Math.max(from, to); day++) if (isWorkday(day)) count++;
    return from > to ? -count : count;
  },
  WORKDAY(start, days, holidays = null) {
    const isWorkday = workdayTest(holidays);
    const count = Math.trunc(toNumber(single(days)));
    let day = dayOf(start);
    for (let left = Math.abs(count); left > 0; ) {
      day = dayOf(day + Math.sign(count));
      if (isWorkday(day)) left--;
    }
    return day;
  },
};

/** A date that the library has answered, in local time, as a day number. */
export const dayNumberOfLocal = (date: Date): number =>
  dayNumberOf(Date.UTC(date.getFullYear(), date.getMonth(), date.getDate(), date.getHours(), date.getMinutes(), date.getSeconds()));
