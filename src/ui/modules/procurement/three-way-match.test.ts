import { expect, it } from 'vitest';
import { type MatchRecords, matchOrders } from './three-way-match.ts';

const order = { id: 1, po_number: 'PO-1', vendor_id: 7, description: '  Concrete supply for footings', amount: 1000, tax_amount: 130 };
const lookalike = { id: 9, vendor_id: 7, description: 'Concrete supply - level 2', total: 1130 };

it.each<[string, MatchRecords['invoices'], number, string]>([
  ['a bill that names it by id and number counts once', [{ id: 9, po_id: 1, po_number: 'PO-1', total: 1130 }], 1130, 'matched'],
  ['a cent of difference is none', [{ id: 9, po_id: 1, amount: 1000.01, tax_amount: 130 }], 1130, 'matched'],
  ['two cents are', [{ id: 9, po_number: 'PO-1', total: 1129.98 }], 1130, 'discrepancy'],
  [
    'bills add up, and payments count for their own',
    [
      { id: 8, po_id: 1, total: 130 },
      { id: 9, po_id: 1, total: 1000 },
    ],
    1000,
    'unpaid',
  ],
  ['a void bill is none', [{ ...lookalike, po_id: 1, status: 'Void' }], 0, 'uninvoiced'],
  ["the vendor's bill of like description stands in", [lookalike], 2000, 'matched'],
  ['but not beside one that names the order', [lookalike, { id: 8, po_id: 1, total: 1130 }], 1130, 'unpaid'],
  [
    'unless the order comes to both: one delivery was typed, the next drafted',
    [
      { ...lookalike, total: 565 },
      { id: 8, po_id: 1, total: 565 },
    ],
    565,
    'unpaid',
  ],
  ["nor another order's", [{ ...lookalike, po_id: 2 }], 0, 'uninvoiced'],
  ["nor another vendor's", [{ ...lookalike, vendor_id: 8 }], 0, 'uninvoiced'],
  [
    'the bill of a deleted order, whose number it took over, is none',
    [{ id: 9, po_id: 5, po_number: 'PO-1', total: 1130 }],
    0,
    'uninvoiced',
  ],
  ['a credit note settles like a payment', [{ id: 7, po_id: 1, total: 1130 }], 0, 'matched'],
])('%s', (_case, invoices, paid, verdict) => {
  const payments = [{ invoice_id: 9, amount: paid }];
  const creditNotes = [{ invoice_id: 7, amount: 1000, tax_amount: 130 }];
  expect(matchOrders({ pos: [order], invoices, payments, creditNotes })[0]!.status).toBe(verdict);
});

it('a typed bill that completes one order is none of the next', () => {
  const pos = [{ ...order, id: 2, po_number: 'PO-2' }, order];
  const invoices = [
    { ...lookalike, total: 565 },
    { id: 8, po_id: 1, total: 565 },
  ];
  const matched = matchOrders({ pos, invoices, payments: [], creditNotes: [] });
  expect(matched.map(({ invTotal, status }) => [invTotal, status])).toEqual([
    [0, 'uninvoiced'],
    [1130, 'unpaid'],
  ]);
});

it('links nothing by a missing number or vendor', () => {
  const blank = { po_number: null, vendor_id: null, description: 'Concrete supply' };
  const records = { pos: [{ id: 1, ...blank }], invoices: [{ id: 9, total: 5, ...blank }], payments: [], creditNotes: [] };
  expect(matchOrders(records)[0]!.invTotal).toBe(0);
});
