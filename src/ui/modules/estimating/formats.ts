import { toIsoDate } from '../../../rules/values/dates.ts';
import { formatLedgerCad, formatQuantity, roundMoney } from '../../../rules/values/money.ts';

/** Lines and subtotals are not rounded; on screen and paper they are. Rates per unit use `formatCad`, which keeps a third decimal. */
export const roundedCad = (amount: unknown): string => formatLedgerCad(roundMoney(amount));

/** A credit is shown like any other amount. */
export const amountOrDash = (amount: number): string => (roundMoney(amount) === 0 ? '—' : roundedCad(amount));

/** "1,200 sqft + 80 lf" */
export const formatQuantities = (byUnit: Iterable<[unit: string, quantity: number]>): string =>
  [...byUnit].map(([unit, quantity]) => `${formatQuantity(quantity)} ${unit}`).join(' + ');

export function formatSavedAgo(time: number, now: number): string {
  const seconds = Math.max(0, Math.floor((now - time) / 1000));
  if (seconds < 5) return 'just now';
  if (seconds < 60) return `${seconds}s ago`;
  if (seconds < 3600) return `${Math.floor(seconds / 60)} min ago`;
  return seconds < 86_400 ? `${Math.floor(seconds / 3600)} h ago` : toIsoDate(new Date(time));
}
