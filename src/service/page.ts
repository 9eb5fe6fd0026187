/** A whole number as a screen may send it: the leading digits of a text count, a fraction is cut off. */
export function wholeBetween(least: number, most: number, given: unknown, otherwise: number): number {
  const number = Math.trunc(Number.parseFloat(String(given)));
  return Math.min(most, Math.max(least, Number.isFinite(number) ? number : otherwise));
}
