import { shortMonth } from './dates.ts';
import { trimmed } from './values.ts';

export interface Series {
  /** The prefix of the next number. */
  prefix: string;
  /** The minimum number of digits. */
  pad?: number;
  /** Matches the numbers of the series; its first group is the counter. By default, the prefix followed by digits. */
  pattern?: RegExp;
  /** The first number. */
  start?: number;
}

/** One more than the highest number of a series. Gaps are not filled, numbers of another form do not count. */
export function nextInSeries(existing: Iterable<unknown>, { prefix, pad = 3, pattern, start = 1 }: Series): string {
  let next = start;
  for (const number of existing) {
    const text = trimmed(number);
    const place = pattern ? pattern.exec(text)?.[1] : text.startsWith(prefix) ? /^\d+/.exec(text.slice(prefix.length))?.[0] : undefined;
    if (place) next = Math.max(next, Number(place) + 1);
  }
  return prefix + String(next).padStart(pad, '0');
}

export const projectCodes = (today: Date): Series => ({ prefix: `PROJ-${today.getFullYear()}-${shortMonth(today).toUpperCase()}-` });
export const estimateNumbers = (year: number): Series => ({ prefix: `EST-${year}-` });
/** Orders that a person types in; the service numbers its own by `nextOrderNumber`. */
export const ordersOfYear = (year: number): Series => ({ prefix: `PO-${year}-` });
/** A change order made from an estimate. */
export const changeOrderNumbers: Series = { prefix: 'CO-', pattern: /^(?:CO-?)?(\d+)$/i };
/** A change order that a person types in. */
export const typedChangeOrderNumbers: Series = { prefix: '', pad: 0, pattern: /^(?:CO-?)?(\d{1,4})$/i };
export const holdbackInvoices: Series = { prefix: 'HB-' };
export const creditNotes: Record<'owner_credit' | 'vendor_credit' | 'backcharge', Series> = {
  owner_credit: { prefix: 'CN-' },
  vendor_credit: { prefix: 'VC-' },
  backcharge: { prefix: 'BC-' },
};
/** An RFI drafted by the text generator has a bare number. */
export const rfiNumbers: Series = { prefix: 'RFI-', pattern: /^(?:RFI[-\s#]*)?(\d+)/i };
export const dailyReportNumbers: Series = { prefix: '' };

/**
 * The next automatic order number, from a project's numbers in order of creation. It follows the latest of the form PO-12, ignores
 * those numbered by year (PO-2026-012), and skips numbers in use.
 */
export function nextOrderNumber(existing: readonly unknown[]): string {
  const numbers = existing.map(trimmed);
  const latest = numbers.findLast(number => /^PO-/i.test(number) && !/^PO-\d{4}-/i.test(number));
  const taken = new Set(numbers.map(number => number.toUpperCase()));
  let next = Number(/^PO-(\d+)/.exec(latest ?? '')?.[1] ?? 0);
  let number: string;
  do {
    next += 1;
    number = `PO-${String(next).padStart(3, '0')}`;
  } while (taken.has(number));
  return number;
}
