import { type Band, dueBand } from '../../../rules/law/deadlines.ts';
import { type DateLike, daysUntil } from '../../../rules/values/dates.ts';
import type { Tone } from './choices.ts';

interface Expiry {
  /** Calendar days left: 0 today, negative when past. */
  days: number;
  state: 'past' | 'soon' | 'later';
  /** Red when past, yellow when soon. */
  tone?: Tone;
}

const TONES: Record<Expiry['state'], Tone | undefined> = { past: 'red', soon: 'yellow', later: undefined };

/** How near a date is to running out, by one of `deadlineBands`; undefined without a date. */
export function expiry(date: DateLike, band: Band, today: DateLike = new Date()): Expiry | undefined {
  const state = dueBand(date, today, band);
  return state ? { days: daysUntil(date, today)!, state, tone: TONES[state] } : undefined;
}
