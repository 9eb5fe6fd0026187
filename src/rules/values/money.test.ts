import { describe, expect, test } from 'vitest';
import {
  chartThousands,
  compactMoney,
  dollars,
  formatCad,
  formatCurrency,
  formatLedgerCad,
  formatMoneyShort,
  formatPct1,
  formatQuantity,
  formatWholeDollars,
  percentOf,
  roundCents,
  roundMoney,
  safeRatio,
  share,
  shortMoney,
  subtractMoney,
  sumMoney,
} from './money.ts';

test.each([
  [1.005, 1.01, 1],
  [2.675, 2.68, 2.68],
  [-2.675, -2.68, -2.67],
  [0.125, 0.13, 0.13],
  [-0.005, -0.01, 0],
  [0.1 + 0.2, 0.3, 0.3],
  ['12.345', 12.35, 12.35],
  ['twelve', 0, 0],
  [undefined, 0, 0],
])('%s rounds to %d away from zero and to %d upward', (value, away, upward) => {
  expect(roundMoney(value)).toBe(away);
  expect(roundCents(value)).toBe(upward);
});

test('sums are rounded once, at the end', () => {
  expect(sumMoney([1.004, 1.004])).toBe(2.01);
  expect(sumMoney([0.1, '0.2', null])).toBe(0.3);
  expect(sumMoney(null)).toBe(0);
  expect(subtractMoney(0.3, 0.1)).toBe(0.2);
  expect(percentOf(1234.56, 7.5)).toBe(92.59);
});

test('a ratio needs something to divide by', () => {
  expect(safeRatio(0, 4)).toBe(0);
  expect(safeRatio(5, 0)).toBeNull();
  expect(safeRatio(5, Number.POSITIVE_INFINITY)).toBeNull();
});

test.each([
  [100, [1, 1, 1], [33.34, 33.33, 33.33]],
  [0.05, [1, 3, 3], [0.01, 0.02, 0.02]],
  [-100, [1, 2, 3], [-16.67, -33.33, -50]],
  [-100, [1, 3, 3], [-14.29, -42.85, -42.86]],
  [10, [0, 0], [0, 0]],
])('%d shared by %j is %j', (total, weights, shares) => expect(share(total, weights)).toEqual(shares));

describe('money as text', () => {
  const amounts = [1_500, -1_500, 2_500_000, 0, null];
  test.each([
    [formatCurrency, ['$1,500.00', '-$1,500.00', '$2,500,000.00', '$0.00', '$0.00']],
    [formatCad, ['$1,500.00', '-$1,500.00', '$2,500,000.00', '$0.00', '$0.00']],
    [formatLedgerCad, ['$1,500.00', '-$1,500.00', '$2,500,000.00', '$0.00', '$0.00']],
    [formatWholeDollars, ['$1,500', '-$1,500', '$2,500,000', '$0', '$0']],
    [formatMoneyShort, ['$1.5K', '-$1.5K', '$2.50M', '$0', '—']],
    [compactMoney, ['$2K', '$-2K', '$2.5M', '$0', '$0']],
    [shortMoney, ['$2K', '$-1500', '$2.5M', '$0', '$0']],
    [chartThousands, ['2k', '-1500', '2500k', '0', '0']],
    [dollars, ['$1,500.00', '$-1,500.00', '$2,500,000.00', '$0.00', '$0.00']],
    [formatQuantity, ['1,500', '-1,500', '2,500,000', '0', '0']],
  ])('%o', (format, texts) => expect(amounts.map(amount => format(amount))).toEqual(texts));

  test('percents round halves away from zero, and nothing reads as minus zero', () => {
    expect([12.34, -3.25, -0.01, Number.NaN, null].map(formatPct1)).toEqual(['12.3%', '-3.3%', '0.0%', '—', '—']);
    expect(formatMoneyShort(-0.004)).toBe('$0');
  });

  test('decimals, currencies, and an unknown currency or locale', () => {
    expect([formatMoneyShort(1_150), compactMoney(1_150_000), formatMoneyShort(999_960)]).toEqual(['$1.2K', '$1.2M', '$1000.0K']);
    expect(formatCurrency(12.345)).toBe('$12.345');
    expect(formatLedgerCad(12.345)).toBe('$12.35');
    expect(formatCurrency(1234.5, { currency: 'USD', locale: 'fr-CA' })).toBe('$1,234.50');
    expect(formatCurrency(1234.5, { compact: true })).toBe('$1,235');
    expect(formatCurrency(1234.5, { currency: 'dollars', locale: 'en_CA' })).toBe('$1,234.50');
    expect(formatCurrency(-0.0001)).toBe('$0.00');
    expect(dollars(1234.5, 0)).toBe('$1,235');
    expect(formatQuantity(undefined)).toBe('—');
    expect(formatQuantity('1234.56789')).toBe('1,234.568');
  });

  test.each([
    ['nothing', ['—', '$0', '-$5']],
    ['zero', ['—', '—', '-$5']],
    ['not above zero', ['—', '—', '—']],
  ] as const)('whole dollars with a dash for %s', (dash, texts) =>
    expect([null, 0, -5].map(amount => formatWholeDollars(amount, dash))).toEqual(texts),
  );
});
