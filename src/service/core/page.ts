import type { Page } from '../../contract/operation.ts';

/** Parses an integer leniently (leading digits count, fractions are truncated) and clamps it. */
export function clampInteger(min: number, max: number, input: unknown, fallback: number): number {
  const number = Math.trunc(Number.parseFloat(String(input)));
  return Math.min(max, Math.max(min, Number.isFinite(number) ? number : fallback));
}

/** For `limit ? offset ?`. */
export const pageOf = (page: Page | undefined, largest: number): [limit: number, offset: number] => [
  clampInteger(1, largest, page?.limit, largest),
  clampInteger(0, Number.MAX_SAFE_INTEGER, page?.offset, 0),
];
