/** A timestamp for file names that sorts chronologically. */
export const fileStamp = (iso = new Date().toISOString()): string => iso.replace(/[:.]/g, '-');

const STAMP = /\d{4}-\d\d-\d\dT[\d-]+Z(?=\.\w+$)/;
const DAY = 24 * 3_600_000;

/**
 * Sorts file names by their trailing timestamp, oldest first. A future timestamp comes from a wrong clock and counts as oldest, or
 * it would stay newest for years. Files named by the user count as newest.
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
