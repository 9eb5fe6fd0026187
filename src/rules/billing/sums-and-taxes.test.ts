import { expect, it } from 'vitest';
import { kindsOfRows, namedBy } from './sums-and-taxes.ts';

it.each([
  ['Total price (excl. HST)', 'sum'],
  ['Total plus HST', 'sum'],
  ['Net', 'sum'],
  ['Plus 13% Harmonized Sales Tax', 'tax'],
  ['GST/HST (123456789 RT0001)', 'tax'],
  ['Total tax', 'tax'],
  ['State sales tax (6.25%)', 'tax'],
  ['Taxe sur les produits et services', 'tax'],
  ['GST RATE', 'sum'],
  ['HST included', 'note on tax'],
  ['Lump sum price, plus HST', 'price'],
  ['Montant avant taxes', 'price'],
  ['Invoice 1045', undefined],
  ['Safety net', undefined],
  ['A1', undefined],
])('%j names a %s', (text, expected) => expect(namedBy(text)).toBe(expected));

type Row = [name: string, amount: number, unitPrice?: number];
it.each<[string, Row[], string]>([
  [
    'days that are named once',
    [
      ['Pump', 1800],
      ['', 1800],
      ['Operator', 600],
      ['Subtotal', 4200],
      ['HST', 546],
    ],
    'line line line sum tax',
  ],
  [
    'months that are named once',
    [
      ['Trailer', 450],
      ['', 450],
      ['', 450],
    ],
    'line line line',
  ],
  [
    'equal prices',
    [
      ['Scaffold', 500],
      ['Safety net', 500],
      ['Total station survey', 500],
      ['Crane', 1000],
    ],
    'line line line line',
  ],
  [
    'equal invoices',
    [
      ['Door', 100],
      ['HST', 13],
      ['Total', 113],
      ['Door', 100],
      ['HST', 13],
    ],
    'line tax sum line tax',
  ],
  [
    'equal taxes',
    [
      ['Door', 100],
      ['GST', 5],
      ['PST', 5],
      ['Total tax', 10],
      ['Please pay', 110],
    ],
    'line tax tax sum sum',
  ],
  [
    'a total with its tax',
    [
      ['Door', 100],
      ['HST', 13],
      ['Total + HST', 113],
    ],
    'line tax sum',
  ],
  [
    'a sum without a name',
    [
      ['Door', 100],
      ['Frame', 50],
      ['', 150],
    ],
    'line line sum',
  ],
  [
    'a price that adds up those above it',
    [
      ['Door', 100],
      ['Frame', 50],
      ['Amount before tax', 150],
      ['HST', 19.5],
    ],
    'line line sum tax',
  ],
  [
    'a price with its breakdown',
    [
      ['Base bid', 150],
      ['Door', 100],
      ['Frame', 50],
    ],
    'sum line line',
  ],
  [
    'prices that are no sums',
    [
      ['Lump sum price', 100],
      ['Door', 100],
      ['Contract price', 100],
    ],
    'line line line',
  ],
  [
    'a sum of one priced line',
    [
      ['Door', 100, 100],
      ['', 100],
    ],
    'line sum',
  ],
  [
    'sections',
    [
      ['Door', 100],
      ['Door total', 100],
      ['Paint', 33.333],
      ['Putty', 33.333],
      ['Finishes, total', 66.67],
    ],
    'line sum line line sum',
  ],
])('tells the lines of %s', (_name, rows, kinds) =>
  expect(kindsOfRows(rows.map(([name, amount, unitPrice]) => ({ name, amount, hasUnitPrice: !!unitPrice }))).join(' ')).toBe(kinds),
);
