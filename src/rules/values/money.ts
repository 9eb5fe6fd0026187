/*
 * Rounding and arithmetic of money, and its formats. Screens write money differently on purpose:
 *
 *                      12.345    -1500       2500000         null     use
 *   formatCurrency     $12.345   -$1,500.00  $2,500,000.00   $0.00    a currency that is named; the company's is `companyMoney` in the kit
 *   formatCad          $12.345   -$1,500.00  $2,500,000.00   $0.00    rates per unit in estimates
 *   formatLedgerCad    $12.35    -$1,500.00  $2,500,000.00   $0.00    accounting, financing, invoices, contracts
 *   formatWholeDollars $12       -$1,500     $2,500,000      $0       forecasts, bids, loans: where cents only distract
 *   dollars            $12.35    $-1,500.00  $2,500,000.00   $0.00    prices and rates of registers, with as many decimals as asked for
 *   formatMoneyShort   $12       -$1.5K      $2.50M          —        reports
 *   compactMoney       $12       $-2K        $2.5M           $0       analytics
 *   shortMoney         $12       $-1500      $2.5M           $0       alerts of the dashboard
 *   chartThousands     12        -1500       2500k           0        printed charts
 */

import { isNothing, strictNum } from './values.ts';

/** Cents, halves away from zero. What floating point adds to a product like 1.005 × 100 is cut off first, so 1.005 is 1.01. */
export function roundMoney(value: unknown): number {
  const amount = strictNum(value);
  const cents = Math.round(Number((Math.abs(amount) * 100).toPrecision(15)));
  return (amount < 0 ? -cents : cents) / 100 + 0;
}

/** Cents, halves upward, on the product as it is: 1.005 is 1.00 and -2.675 is -2.67. Taxes split and posted by this rule stay as they were stored. */
export const roundCents = (value: unknown): number => Math.round(strictNum(value) * 100) / 100 + 0;

const operand = (value: unknown): number => Number(value ?? 0);

export const addMoney = (a: unknown, b: unknown): number => roundMoney(operand(a) + operand(b));
export const subtractMoney = (a: unknown, b: unknown): number => roundMoney(operand(a) - operand(b));
export const sumMoney = (amounts?: readonly unknown[] | null): number =>
  roundMoney((amounts ?? []).reduce<number>((sum, amount) => sum + operand(amount), 0));
export const percentOf = (amount: unknown, pct: unknown): number => roundMoney((operand(amount) * operand(pct)) / 100);

/** a ÷ b, or none when there is nothing to divide by. */
export const safeRatio = (a: number, b: number): number | null => (b === 0 || !Number.isFinite(b) ? null : a / b);

/** A total divided by weights into whole cents that add up to it; what rounding leaves over goes to the first largest share. */
export function share(total: number, weights: readonly number[]): number[] {
  const sum = weights.reduce((all, weight) => all + weight, 0);
  if (!(sum > 0)) return weights.map(() => 0);
  const shares = weights.map(weight => roundCents((total * weight) / sum));
  const largest = shares.indexOf(total < 0 ? Math.min(...shares) : Math.max(...shares));
  shares[largest] = roundCents(shares[largest] + total - shares.reduce((all, part) => all + part, 0));
  return shares;
}

const formats = new Map<string, Intl.NumberFormat>();

export function numberFormat(locale: string, least: number, most: number, currency?: string): Intl.NumberFormat {
  const key = `${locale} ${least} ${most} ${currency}`;
  let format = formats.get(key);
  if (!format) {
    format = new Intl.NumberFormat(locale, {
      ...(currency && { style: 'currency', currency }),
      minimumFractionDigits: least,
      maximumFractionDigits: most,
      signDisplay: 'negative',
    });
    formats.set(key, format);
  }
  return format;
}

interface MoneyFormat {
  currency?: string;
  locale?: string;
  /** Whole units. */
  compact?: boolean;
}

/** An amount in the given currency; a non-number shows as zero. An unknown currency or locale falls back to Canadian dollars. */
export function formatCurrency(value: unknown, { currency = 'CAD', locale = 'en-CA', compact = false }: MoneyFormat = {}): string {
  const [least, most] = compact ? [0, 0] : [2, 3];
  const amount = strictNum(value);
  try {
    return numberFormat(currency === 'USD' ? 'en-US' : locale, least, most, currency).format(amount);
  } catch {
    return numberFormat('en-CA', least, most, 'CAD').format(amount);
  }
}

export const formatCad = (value: unknown, currency = 'CAD'): string => formatCurrency(value, { currency, locale: 'en-CA' });

export const formatLedgerCad = (value: unknown): string => numberFormat('en-CA', 2, 2, 'CAD').format(strictNum(value));

/** Canadian dollars without cents; `dash` tells which amounts show "—" instead. */
export function formatWholeDollars(value: unknown, dash?: 'nothing' | 'zero' | 'not above zero'): string {
  const amount = strictNum(value);
  const missing = isNothing(value);
  const dashed = dash && (missing || (dash !== 'nothing' && amount === 0) || (dash === 'not above zero' && amount < 0));
  return dashed ? '—' : numberFormat('en-CA', 0, 0, 'CAD').format(amount);
}

/** "$" before the number, the minus sign of a negative amount after it: $-1,500. */
export const dollars = (value: unknown, least = 2, most = least): string =>
  `$${numberFormat('en-CA', least, most).format(strictNum(value))}`;

/** An amount in thousands or millions. An exact half rounds up, which the quotient, a binary fraction, would often miss. */
function inUnits(size: number, unit: number, decimals: number): string {
  const steps = 10 ** decimals;
  return (Math.round((size * steps) / unit) / steps).toFixed(decimals);
}

/** $1.5K, -$1.5K, $2.50M; "—" for nothing. */
export function formatMoneyShort(value: unknown): string {
  if (isNothing(value) || Number.isNaN(Number(value))) return '—';
  const amount = Number(value);
  const size = Math.abs(amount);
  const text = size >= 1e6 ? `${inUnits(size, 1e6, 2)}M` : size >= 1e3 ? `${inUnits(size, 1e3, 1)}K` : size.toFixed(0);
  return `${amount < 0 && text !== '0' ? '-' : ''}$${text}`;
}

/** A percent with one decimal, halves away from zero: 12.3%, -3.3%; "—" for a non-number. */
export function formatPct1(value: unknown): string {
  if (typeof value !== 'number' || !Number.isFinite(value)) return '—';
  const text = inUnits(Math.abs(value), 1, 1);
  return `${value < 0 && text !== '0.0' ? '-' : ''}${text}%`;
}

function shortened(amount: number, size: number): string {
  if (size >= 1e6) return `$${inUnits(amount, 1e6, 1)}M`;
  return size >= 1e3 ? `$${inUnits(amount, 1e3, 0)}K` : `$${Math.round(amount) + 0}`;
}

/** $2K, $-2K, $2.5M, $0. */
export function compactMoney(value: unknown): string {
  const amount = strictNum(value);
  const text = shortened(Math.abs(amount), Math.abs(amount));
  return amount < 0 && text !== '$0' ? `$-${text.slice(1)}` : text;
}

/** As `compactMoney`, but negative amounts are written in full: $2K, $-1500. */
export const shortMoney = (value: unknown): string => shortened(strictNum(value), strictNum(value));

/** The labels of a chart's money axis: 2k, -1500, 2500k. */
export function chartThousands(value: unknown): string {
  const amount = strictNum(value);
  return amount >= 1e3 ? `${Math.round(amount / 1e3)}k` : String(Math.round(amount) + 0);
}

/** A quantity with grouping and at most three decimals; "—" for a non-number. */
export function formatQuantity(value: unknown): string {
  const quantity = Number(value);
  return Number.isFinite(quantity) ? numberFormat('en-CA', 0, 3).format(quantity) : '—';
}
