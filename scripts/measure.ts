// What the benchmarks share.

export const median = (figures: readonly number[]): number => figures.toSorted((a, b) => a - b)[figures.length >> 1]!;

/** How many milliseconds each of so many runs takes. */
export const timesOf = (runs: number, work: () => unknown): number[] =>
  Array.from({ length: runs }, () => {
    const started = performance.now();
    work();
    return performance.now() - started;
  });

export async function timed(work: () => Promise<unknown>): Promise<number> {
  const started = performance.now();
  await work();
  return performance.now() - started;
}

const rounded = (figure: number) => Number(figure.toFixed(figure < 10 ? 2 : 1));

/** Prints a figure beside its target, if it has one. The benchmark fails when the figure is above it, or no number. */
export function report(name: string, figure: number, limit?: number, unit = 'ms'): void {
  const isMissed = limit !== undefined && !(figure <= limit);
  const target = limit === undefined ? '' : ` (at most ${rounded(limit)})`;
  console.log(`${name}: ${rounded(figure)} ${unit}${target}${isMissed ? ' — TOO MUCH' : ''}`);
  if (isMissed) process.exitCode = 1;
}

/** The median of several runs counts. */
export const reportTimes = (name: string, times: readonly number[], limit?: number): void =>
  report(`${name} (slowest ${Math.max(...times).toFixed(1)} ms)`, median(times), limit);
