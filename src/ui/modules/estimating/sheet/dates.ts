/** Functions that count days. The library's own count milliseconds of local time, and are a day off across a clock change. */
import {
  dayNumberOf,
  errors,
  type Operand,
  readDate,
  type SheetFunction,
  single,
  toBoolean,
  toMatrix,
  toNumber,
  toText,
  utcDateOf,
} from './values.ts';

const LAST_DAY = 2_958_465;

export function dayOf(operand: Operand): number {
  const day = Math.floor(toNumber(single(operand)));
  if (day < 0 || day > LAST_DAY) throw errors.num;
  return day;
}

/** A weekend is a code (1 Saturday and Sunday, 2 Sunday and Monday, 11 Sunday only…) or seven digits from Monday on, 1 for a day off. */
function workdayTest(weekend: Operand, holidays: Operand): (day: number) => boolean {
  const code = single(weekend) ?? 1;
  const daysOff = new Set(toMatrix(holidays).flat().map(dayOf));
  // Day 0 was a Saturday.
  if (typeof code === 'string' && /^(?!1{7})[01]{7}$/.test(code)) return day => code[(day + 5) % 7] === '0' && !daysOff.has(day);
  if (typeof code !== 'number' || !/^1?[1-7]$/.test(String(code))) throw errors.num;
  const weekdaysOff = code > 10 ? [(code - 10) % 7] : [code - 1, code % 7];
  return day => !weekdaysOff.includes(day % 7) && !daysOff.has(day);
}

function countWorkdays(start: Operand, end: Operand, weekend: Operand = 1, holidays: Operand = null): number {
  const [from, to] = [dayOf(start), dayOf(end)];
  const isWorkday = workdayTest(weekend, holidays);
  let count = 0;
  for (let day = Math.min(from, to); day <= Math.max(from, to); day++) if (isWorkday(day)) count++;
  return from > to ? -count : count;
}

function addWorkdays(start: Operand, days: Operand, weekend: Operand = 1, holidays: Operand = null): number {
  const isWorkday = workdayTest(weekend, holidays);
  const count = Math.trunc(toNumber(single(days)));
  let day = dayOf(start);
  for (let left = Math.abs(count); left > 0; ) {
    day = dayOf(day + Math.sign(count));
    if (isWorkday(day)) left--;
  }
  return day;
}

const endsFebruary = (day: number) =>
  utcDateOf(day + 1)
    .toISOString()
    .includes('-03-01T');

/** Days in a year of twelve months of 30 days, by the American or the European rule. */
function days360(start: number, end: number, isEuropean: boolean): number {
  const [from, to] = [utcDateOf(start), utcDateOf(end)];
  const first = !isEuropean && endsFebruary(start) ? 30 : Math.min(from.getUTCDate(), 30);
  const last = isEuropean || first === 30 ? Math.min(to.getUTCDate(), 30) : to.getUTCDate();
  return (to.getUTCFullYear() - from.getUTCFullYear()) * 360 + (to.getUTCMonth() - from.getUTCMonth()) * 30 + last - first;
}

/** The mean length of the years that a period touches; of a period of at most a year, 366 only if it has a leap day or lies in a leap year. */
function yearLength(start: number, end: number): number {
  const [first, last] = [start, end].map(day => utcDateOf(day).getUTCFullYear());
  const newYear = (year: number) => dayNumberOf(Date.UTC(year, 0, 1));
  const monthAndDay = (day: number) => utcDateOf(day).toISOString().slice(5, 10);
  if (last !== first + 1 || monthAndDay(end) > monthAndDay(start)) return (newYear(last + 1) - newYear(first)) / (last - first + 1);
  return Array.from({ length: end - start + 1 }, (_, offset) => monthAndDay(start + offset)).includes('02-29') ? 366 : 365;
}

function yearFraction(from: Operand, to: Operand, basis: Operand = 0): number {
  const [start, end] = [dayOf(from), dayOf(to)].sort((a, b) => a - b);
  switch (Math.trunc(toNumber(single(basis)))) {
    case 0: {
      // From one end of February to another are whole years.
      const years = days360(start, end, false) / 360;
      if (endsFebruary(start) && endsFebruary(end)) return Math.round(years) + 0;
      return years + Number(endsFebruary(start) && utcDateOf(end).getUTCDate() === 31) / 360;
    }
    case 1:
      return (end - start) / yearLength(start, end);
    case 2:
      return (end - start) / 360;
    case 3:
      return (end - start) / 365;
    case 4:
      return days360(start, end, true) / 360;
    default:
      throw errors.num;
  }
}

/** A time of day is a fraction of a day, or a text such as "8:30" or "5:15 PM". */
function secondsOf(time: Operand): number {
  const [, hours, minutes, seconds = 0, half] = /^(\d+):([0-5]\d)(?::([0-5]\d))? ?([ap]m)?$/i.exec(toText(single(time)).trim()) ?? [];
  if (!hours) return Math.round((toNumber(single(time)) - dayOf(time)) * 86_400) % 86_400;
  const hour = half ? (Number(hours) % 12) + (/p/i.test(half) ? 12 : 0) : Number(hours) % 24;
  return hour * 3600 + Number(minutes) * 60 + Number(seconds);
}

export const DATE_FUNCTIONS: Record<string, SheetFunction> = {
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
  NETWORKDAYS: (start, end, holidays) => countWorkdays(start, end, 1, holidays),
  'NETWORKDAYS.INTL': countWorkdays,
  WORKDAY: (start, days, holidays) => addWorkdays(start, days, 1, holidays),
  'WORKDAY.INTL': addWorkdays,
  DAYS360: (start, end, isEuropean = false) => days360(dayOf(start), dayOf(end), toBoolean(single(isEuropean))),
  YEARFRAC: yearFraction,
  TIMEVALUE: text => (typeof single(text) === 'string' ? secondsOf(text) / 86_400 : errors.value),
  HOUR: time => Math.floor(secondsOf(time) / 3600),
  MINUTE: time => Math.floor(secondsOf(time) / 60) % 60,
  SECOND: time => secondsOf(time) % 60,
};

/** Converts a local date returned by the library to a day number. */
export const dayNumberOfLocal = (date: Date): number =>
  dayNumberOf(Date.UTC(date.getFullYear(), date.getMonth(), date.getDate(), date.getHours(), date.getMinutes(), date.getSeconds()));
