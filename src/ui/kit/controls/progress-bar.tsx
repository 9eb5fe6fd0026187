import type { Tone } from '../data/choices.ts';

/** How much of something is done, 0 to 100. */
export function ProgressBar({ percent, label, tone = 'blue' }: { percent: number; label: string; tone?: Tone }) {
  return <progress className={`progress-bar text-${tone}`} aria-label={label} max={100} value={Math.min(100, Math.max(0, percent || 0))} />;
}
