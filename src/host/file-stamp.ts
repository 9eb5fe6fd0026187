/** A timestamp for file names that sorts chronologically. */
export const fileStamp = (iso = new Date().toISOString()): string => iso.replace(/[:.]/g, '-');

const STAMP = /\d{4}-\d\d-\d\dT[\d-]+Z(?=\.\w+$)/;
const DAY = 24 * 3_600_000;

/**
 * The time in a file's name, in milliseconds since 1970. A future one comes from a wrong clock and counts as oldest, or it would stay
 * newest for years. Files named by the user count as newest.
 */
export function timeIn(name: string): number {
  const stamp = STAMP.exec(name)?.[0].replace(/T(\d\d)-(\d\d)-(\d\d)-/, 'T$1:$2:$3.');
  const time = stamp ? Date.parse(stamp) : Number.NaN;
  if (Number.isNaN(time)) return Number.POSITIVE_INFINITY;
  return time > Date.now() + DAY ? 0 : time;
}

/** Sorts file names by their time, oldest first. */
export function byAge(a: string, b: string): number {
  const [first, second] = [timeIn(a), timeIn(b)];
  if (first !== second) return first < second ? -1 : 1;
  return a < b ? -1 : 1;
}
