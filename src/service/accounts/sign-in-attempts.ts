import { allowedAttempts } from './security-settings.ts';

const LOCK = 15 * 60_000;

/** Keyed by the typed login name, whether or not the account exists. */
const attempts = new Map<string, { failures: number; lockedUntil: number }>();

const keyOf = (identifier: string) => identifier.trim().toLowerCase();

/** The remaining lockout in minutes; 0 if the name is not locked. */
export function lockedMinutes(identifier: string): number {
  const left = (attempts.get(keyOf(identifier))?.lockedUntil ?? 0) - Date.now();
  return left > 0 ? Math.ceil(left / 60_000) : 0;
}

/** Count before verifying the password, so that parallel attempts get no extra guesses. */
export function countAttempt(identifier: string): void {
  const key = keyOf(identifier);
  const failures = (attempts.get(key)?.failures ?? 0) + 1;
  attempts.set(key, failures >= allowedAttempts() ? { failures: 0, lockedUntil: Date.now() + LOCK } : { failures, lockedUntil: 0 });
}

export function forgetAttempts(...identifiers: (string | null)[]): void {
  for (const identifier of identifiers) if (identifier) attempts.delete(keyOf(identifier));
}
