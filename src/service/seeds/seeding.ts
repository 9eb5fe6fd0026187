import { inTransaction, run } from '../core/database.ts';

/**
 * Most starts find nothing to do and take no lock. Where there is something, it is done whole or not at all, and only by one
 * of two computers that start together: under the lock the question is asked again.
 */
export function seedUnless(isDone: () => boolean, seed: () => void): void {
  if (isDone()) return;
  inTransaction(() => {
    if (!isDone()) seed();
  });
}

export const storeSeedVersion = (key: string, version: string | number) =>
  run('insert or replace into app_settings (key, value) values (?, ?)', key, String(version));
