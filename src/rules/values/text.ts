import { normalized, textOf } from './values.ts';

/** "1 row", "2 rows"; `plural(2, 'entry', 'entries')`. */
export const plural = (n: number, singular: string, many = `${singular}s`): string => `${n} ${n === 1 ? singular : many}`;

/** The parts that have a value, joined. */
export const joinFilled = (separator: string, ...parts: unknown[]): string => parts.filter(Boolean).join(separator);

/** "cost-control" reads "Cost Control". */
export const idInWords = (id: string): string => id.replaceAll('-', ' ').replace(/(^| )\w/g, letter => letter.toUpperCase());

/** Whether two texts are equal, ignoring case and surrounding whitespace. */
export const sameText = (a: unknown, b: unknown): boolean => normalized(a) === normalized(b);

/** One bare address, without a display name or blanks around it. */
export const isEmail = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text);

/** A spreadsheet runs a cell that begins like a formula; an apostrophe in front makes it text. Numbers stay, also as texts ("-12.50"). */
export const withoutFormula = (value: unknown): unknown =>
  typeof value === 'string' && /^[=+\-@\t\r]/.test(value) && !/^[-+]?\$?[\d,]*\.?\d+%?$/.test(value) ? `'${value}` : value;

const SYMBOLS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789';

/** A random text for share links and identifiers, 8 to 128 characters: hexadecimal up to 32, letters and digits beyond. */
export function randomToken(length = 24): string {
  const size = Math.min(128, Math.max(8, Math.trunc(length) || 24));
  if (size <= 32) return crypto.randomUUID().replaceAll('-', '').slice(0, size);
  return Array.from(crypto.getRandomValues(new Uint8Array(size)), byte => SYMBOLS[byte % SYMBOLS.length]).join('');
}

const HTML_ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

export const escapeHtml = (value: unknown): string => textOf(value).replace(/[&<>"']/g, sign => HTML_ENTITIES[sign]!);
