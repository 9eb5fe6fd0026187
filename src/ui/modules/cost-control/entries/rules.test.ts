import { expect, it } from 'vitest';
import { emptyInvoice } from '../../../../rules/billing/invoice-reading.ts';
import type { CostEntry } from '../commands.ts';
import { budgetWarningText, directActualCost, entriesOfDocument, splitTypedAmount, taxParts } from './rules.ts';

it.each([
  // typed, tax included, province, then net, federal tax, provincial tax
  [113, true, 'ON', 100, 13, 0],
  [100, false, 'BC', 100, 5, 7],
  [1149.75, true, 'QC', 1000, 50, 99.75],
  [0.99, true, 'ON', 0.88, 0.11, 0],
  [-250, false, 'ON', -250, 0, 0],
  [-11_200, true, 'BC', -10_000, -500, -700],
])('%d (tax included: %s) in %s costs %d', (typed, included, province, net, federal, provincial) => {
  const split = splitTypedAmount(typed, included, province);
  expect(split.net).toBe(net);
  expect(taxParts(split.tax, split.net, province)).toMatchObject({ tax_amount_gst_hst: federal, tax_amount_pst: provincial });
});

it('recovers the whole of a tax that is just the GST', () =>
  expect(taxParts(50, 1000, 'BC')).toEqual({ tax_amount: 50, tax_amount_gst_hst: 50, tax_amount_pst: 0 }));

it('counts as direct actual cost only what is approved or paid in its five categories', () => {
  const entries = [
    { category: 'Contingency', status: 'Paid', amount: 1 },
    { category: 'direct', status: 'pending', amount: 2 },
    { category: 'material', status: 'approved', amount: 4 },
  ];
  expect(directActualCost(entries as CostEntry[])).toBe(1);
});

it.each([
  ['09', 'Finishes', 'critical', '09 (Finishes) is OVER budget at 104%'],
  ['09', '09', 'warning', '09 is at 104% of budget'],
  ['', ' ', 'critical', undefined],
] as const)('words the warning of "%s" "%s"', (code, label, level, text) => {
  expect(budgetWarningText({ code, label, level, pct: 104 })).toBe(text);
});

it.each([
  [
    [30, 0, -5],
    [30, -5],
  ],
  [[0, 0], [25]],
  [[], [25]],
  [[0, 0], [0, 0], 0],
])('takes from a document with lines of %j entries of %j', (lines, entries, amount = 25) => {
  const lineItems = lines.map(amount => ({ description: 'Primer', qty: 1, unit: 'ea', unitCost: 0, amount, taxAmount: undefined }));
  expect(entriesOfDocument({ ...emptyInvoice(), amount, lineItems }).map(entry => entry.amount)).toEqual(entries);
});
