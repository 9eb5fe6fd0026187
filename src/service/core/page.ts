import type { Page } from '../../contract/operation.ts';

/** A whole number as a screen may send it: the leading digits of a text count, a fraction is cut off. */
export function wholeBetween(least: number, most: number, given: unknown, otherwise: number): number {
  const number = Math.trunc(Number.parseFloat(String(given)));
  return Math.min(most, Math.max(least, Number.isFinite(number) ? number : otherwise));
}

/** For `limit ? offset ?`. */
export const pageOf = (page: Page | undefined, largest: number): [limit: number, offset: number] => [
  wholeBetween(1, largest, page?.limit, largest),
  wholeBetween(0, Number.MAX_SAFE_INTEGER, page?.offset, 0),
];
