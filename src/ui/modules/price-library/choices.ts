import type { Tone } from '../../kit/index.ts';

export const LIBRARY_UNITS = ['sqft', 'lf', 'ea', 'cy', 'ton', 'lb', 'hr', 'day', 'ls', 'cf', 'sf', 'm2', 'lm'];

const TONES: Tone[] = ['blue', 'green', 'orange', 'purple', 'cyan', 'red', 'indigo', 'yellow'];

/** Cycles through the colours by the position in a list. Grey for an index of -1. */
export const toneAt = (index: number): Tone => (index < 0 ? 'gray' : TONES[index % TONES.length]);
