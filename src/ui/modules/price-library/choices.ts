import type { Tone } from '../../kit/index.ts';

export const LIBRARY_UNITS = ['sqft', 'lf', 'ea', 'cy', 'ton', 'lb', 'hr', 'day', 'ls', 'cf', 'sf', 'm2', 'lm'];

const TONES: Tone[] = ['blue', 'green', 'orange', 'purple', 'cyan', 'red', 'indigo', 'yellow'];

/** Colours in turn, by the position in a list; grey for what is not in the list. */
export const toneAt = (index: number): Tone => (index < 0 ? 'gray' : TONES[index % TONES.length]);
