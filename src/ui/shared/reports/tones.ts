import { roundMoney } from '../../../rules/values/money.ts';
import { band, type Tone } from '../../kit/data/choices.ts';

/** Judged in cents, so that floating-point noise never turns an even result into a loss. */
export const isGain = (amount: number): boolean => roundMoney(amount) >= 0;

export const gainTone = (amount: number): Tone => (isGain(amount) ? 'green' : 'red');

/** For what is still to be collected or closed. */
export const openTone = (amount: number): Tone => (roundMoney(amount) > 0 ? 'yellow' : 'green');

export const marginTone = (margin: number): Tone =>
  band<Tone>(
    roundMoney(margin),
    [
      [15, 'green'],
      [5, 'yellow'],
    ],
    'red',
  );
