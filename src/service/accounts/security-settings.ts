import type { Refusal } from '../../contract/operation.ts';
import { setting } from '../settings/store.ts';

const MIN_PASSWORD_LENGTH = 8;
const LONGEST_MINIMUM = 32;
const ATTEMPTS = 8;
const MAX_ATTEMPTS = 20;

const numberSetting = (key: string) => Math.trunc(Number(setting(key))) || 0;

/** The number of consecutive wrong passwords after which a login name is temporarily locked. */
export function allowedAttempts(): number {
  const set = numberSetting('max_login_attempts');
  return set < 1 ? ATTEMPTS : Math.min(set, MAX_ATTEMPTS);
}

const KINDS = [
  { key: 'password_require_upper', pattern: /\p{Lu}/u, words: 'an upper-case letter' },
  { key: 'password_require_number', pattern: /\p{Nd}/u, words: 'a number' },
  { key: 'password_require_special', pattern: /[^\p{L}\p{Nd}\s]/u, words: 'a special character' },
];

export const isLongEnough = (password: unknown): password is string =>
  typeof password === 'string' && password.length >= MIN_PASSWORD_LENGTH;

/** Why the password violates the company's policy, if it does. */
export function passwordRefusal(password: unknown): (Refusal & { message?: string }) | undefined {
  if (!isLongEnough(password)) return { ok: false, error: 'PASSWORD_TOO_SHORT' };
  const length = Math.min(Math.max(numberSetting('password_min_length'), MIN_PASSWORD_LENGTH), LONGEST_MINIMUM);
  const asked = KINDS.filter(({ key }) => setting(key) === '1');
  if (password.length >= length && asked.every(({ pattern }) => pattern.test(password))) return undefined;
  const kinds = asked.map(({ words }) => words);
  const list = kinds.length > 1 ? `${kinds.slice(0, -1).join(', ')} and ${kinds.at(-1)}` : kinds.join('');
  return {
    ok: false,
    error: 'PASSWORD_TOO_WEAK',
    message: `Your company asks for a password of at least ${length} characters${list && ` with ${list}`}.`,
  };
}
