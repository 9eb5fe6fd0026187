import { describe, expect, it } from 'vitest';
import { type ExtractedInvoice, emptyInvoice, type InvoiceLine } from '../../../../rules/billing/invoice-reading.ts';
import type { CostEntry } from '../commands.ts';
import { followTax, sentEntry, uploadedDraft } from './entry-forms.tsx';
import { budgetWarningText, directActualCost, entriesOfDocument, taxParts } from './rules.ts';

it.each([
  // typed, tax included, province, then net, federal tax, provincial tax
  [113, true, 'ON', 100, 13, 0],
  [100, false, 'BC', 100, 5, 7],
  [1149.75, true, 'QC', 1000, 50, 99.75],
  [0.99, true, 'ON', 0.88, 0.11, 0],
  [10.005, false, 'ON', 10.01, 1.3, 0],
  [-250, false, 'ON', -250, 0, 0],
  [-11_200, true, 'BC', -10_000, -500, -700],
])('%d (tax included: %s) in %s costs %d', (amount, taxIncluded, province, net, federal, provincial) => {
  const typed = { amount, taxIncluded };
  const place = { province, isUS: false };
  expect(sentEntry({}, { ...typed, ...followTax(typed, place) }, place)).toMatchObject({
    amount: net,
    tax_amount_gst_hst: federal,
    tax_amount_pst: provincial,
  });
});

it.each([
  ['takes a typed tax out of a total', { taxIncluded: true }, 1050, 50, { tax_amount_gst_hst: 50, tax_amount_pst: 0 }],
  ['recovers the GST of a corrected amount', { amount: 1000 }, 1000, 85, { tax_amount_gst_hst: 50, tax_amount_pst: 35 }],
])('%s', (_name, changes, amount, tax_amount, parts) => {
  const draft = { id: 1, amount, tax_amount, ...changes };
  expect(sentEntry(changes, draft, { province: 'BC', isUS: false })).toEqual({ ...changes, amount: 1000, tax_amount, ...parts });
});

it.each([
  ['GST alone', 50, 'BC', 50],
  ['the HST of a vendor in Ontario', 130, 'BC', 130],
  ['the GST and PST of a vendor in British Columbia', 120, 'ON', 50],
  ['GST on all and PST on a part', 78, 'BC', 50],
  ['less than the GST', 24, 'BC', 10],
  ['the HST on a small bill from New Brunswick', 7.5, 'ON', 7.5, 50],
])('recovers of %s: %d in %s, %d', (_name, tax, province, recovered, net = 1000) =>
  expect(taxParts(tax, net, province)).toEqual({
    tax_amount: tax,
    tax_amount_gst_hst: recovered,
    tax_amount_pst: tax - recovered,
  }),
);

it.each([
  ['the tax that was charged', 8, 'ON', { amount: 100, tax_amount: 8, taxRate: 'typed' }],
  ['the tax of the province if the bill names none', undefined, 'ON', { amount: 100, tax_amount: 13 }],
  ['the rate of another province', 5, 'ON', { amount: 100, tax_amount: 5, taxRate: 0.05 }],
  ['the sales tax of a state as a cost', 8.25, 'TX', { amount: 108.25, tax_amount: 0 }],
])('opens an uploaded bill with %s', (_name, tax_amount, province, draft) =>
  expect(uploadedDraft({ amount: 100, tax_amount }, { province, isUS: province === 'TX' })).toEqual(draft),
);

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
  const lineItems = lines.map(amount => ({ ...emptyInvoice(), qty: 1, unit: 'ea', unitCost: 0, amount, taxAmount: 0 }));
  expect(entriesOfDocument({ ...emptyInvoice(), amount, lineItems }).map(entry => entry.amount)).toEqual(entries);
});

describe('the review of a cost sheet', () => {
  const line = (amount: number, taxAmount: number, description = 'Door') => ({
    ...emptyInvoice(),
    description,
    qty: 1,
    unit: 'ea',
    unitCost: amount,
    amount,
    taxAmount,
  });
  const applied = (lineItems: InvoiceLine[], reviewed: Partial<ExtractedInvoice>) =>
    entriesOfDocument({ ...emptyInvoice(), description: 'Steel door', lineItems, ...reviewed }).map(
      ({ description, amount, tax_amount }) => [description, amount, tax_amount],
    );

  it.each<[string, InvoiceLine[], Partial<ExtractedInvoice>, unknown[]]>([
    ['the only line', [line(100, 13)], { amount: 90, taxAmount: 11.7 }, [['Steel door', 90, 11.7]]],
    ['no tax for the only line', [line(100, 13)], { amount: 100, taxAmount: 0 }, [['Steel door', 100, 0]]],
    ['an emptied tax, left to the province', [line(100, 13)], { amount: 100, taxAmount: null }, [['Steel door', 100, undefined]]],
    ['the sum of several lines', [line(100, 13), line(50, 0)], { amount: 140, taxAmount: 13 }, [['Steel door', 140, 13]]],
    [
      'the tax of several lines',
      [line(100, 13), line(50, 0, 'Frame'), line(-20, -2.6, 'Return')],
      { amount: 130, taxAmount: 5.2 },
      [
        ['Steel door', 100, 6.5],
        ['Frame', 50, 0],
        ['Return', -20, -1.3],
      ],
    ],
    [
      'a tax that stands below the lines of a credit',
      [line(-100, 0), line(-50, 0, 'Frame')],
      { amount: -150, taxAmount: -19.5 },
      [
        ['Steel door', -100, -13],
        ['Frame', -50, -6.5],
      ],
    ],
  ])('decides on %s', (_name, lines, reviewed, entries) => expect(applied(lines, reviewed)).toEqual(entries));

  it('corrects the vendor of the first invoice of a list, and no other', () => {
    const lineItems = ['Acme', 'Bolt', 'Acme'].map(vendor => ({ ...line(100, 13), vendor }));
    const entries = entriesOfDocument({ ...emptyInvoice(), amount: 300, vendor: 'Acme Doors', lineItems });
    expect(entries.map(entry => entry.vendor)).toEqual(['Acme Doors', 'Bolt', 'Acme Doors']);
  });
});
