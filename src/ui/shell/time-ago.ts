const STEPS: [seconds: number, mark: string][] = [
  [365 * 86_400, 'y'],
  [30 * 86_400, 'mo'],
  [7 * 86_400, 'w'],
  [86_400, 'd'],
  [3600, 'h'],
  [60, 'm'],
];

/** "just now", "40s ago", "3w ago"; null for no moment. */
export function timeAgo(moment: number | null | undefined, now = Date.now()): string | null {
  if (!moment) return null;
  const seconds = Math.floor((now - moment) / 1000);
  if (seconds < 5) return 'just now';
  const step = STEPS.find(([length]) => seconds >= length);
  return step ? `${Math.floor(seconds / step[0])}${step[1]} ago` : `${seconds}s ago`;
}
