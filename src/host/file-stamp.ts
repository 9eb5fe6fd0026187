/** A moment as a part of a file's name: names in the order of their texts are in the order of their times. */
export const fileStamp = (iso = new Date().toISOString()): string => iso.replace(/[:.]/g, '-');

const STAMP = /\d{4}-\d\d-\d\dT[\d-]+Z(?=\.\w+$)/;
const DAY = 24 * 3_600_000;

/**
 * Compares two file names by the times at their ends, the older first. A time still to come was stamped by a clock that was
 * wrong: it would be the newest for years, and counts as the oldest. What a user has named is newer than all.
 */
export function byAge(a: string, b: string): number {
  const tomorrow = fileStamp(new Date(Date.now() + DAY).toISOString());
  const rank = (name: string) => {
    const stamp = STAMP.exec(name)?.[0];
    if (!stamp) return `~${name}`;
    return stamp > tomorrow ? ` ${stamp}` : stamp;
  };
  return rank(a) < rank(b) ? -1 : 1;
}
