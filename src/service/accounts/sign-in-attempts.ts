import { allowedAttempts } from './security-settings.ts';

const LOCK = 15 * 60_000;

/** By what was typed as the name, whether anybody has it or not. */
const attempts = new Map<string, { failures: number; lockedUntil: number }>();

const keyOf = (identifier: string) => identifier.trim().toLowerCase();

/** For how many more minutes nobody can sign in with this name; 0 when it is free. */
export function lockedMinutes(identifier: string): number {
  const left = (attempts.get(keyOf(identifier))?.lockedUntil ?? 0) - Date.now();
  return left > 0 ? Math.ceil(left / 60_000) : 0;
}

/** Counted before the password is tested, so that many attempts at once do not get more guesses than one after the other. */
export function countAttempt(identifier: string): void {
  const key = keyOf(identifier);
  const failures = (attempts.get(key)?.failures ?? 0) + 1;
  attempts.set(key, failures >= allowedAttempts() ? { failures: 0, lockedUntil: Date.now() + LOCK } : { failures, lockedUntil: 0 });
}

export function forgetAttempts(...identifiers: (string | null)[]): void {
  for (const identifier of identifiers) if (identifier) attempts.delete(keyOf(identifier));
}
