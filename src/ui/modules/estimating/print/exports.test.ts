import { expect, test } from 'vitest';
import { treeWith } from '../../../../../tests/support/estimate.ts';
import { calcEstimateTotals } from '../../../../rules/estimating/calculation.ts';
import { estimateDocument } from './estimate.ts';
import { estimateWorkbook } from './workbook.ts';

const names = ['Walls: L1/2 [North]', 'walls_ l1_2 _north_', 'All Scopes', 'History', "Walls 9'"];
const tree = treeWith(
  { oh_mode: 'component' },
  names.map(name => [{ name, equipment_amount: 100 }, [{}, { qty: 1, labour_rate: 900 }]]),
);
const totals = calcEstimateTotals(tree);

test('every scope gets a sheet name that a workbook accepts', () => {
  expect(estimateWorkbook(tree.estimate, totals).map(sheet => sheet.name)).toEqual([
    'Walls_ L1_2 _North_',
    'walls_ l1_2 _north_ (2)',
    'All Scopes (2)',
    'History (2)',
    'Walls 9_',
    'All Scopes',
  ]);
});

test.each([
  ['2027-03-31', 'valid for 95 days'],
  ['2026-12-01', 'valid for 30 days'],
  [null, 'valid for 30 days'],
])('an estimate of 2026-12-26 that expires on %s is %s', (expiry_date, term) => {
  const estimate = { ...tree.estimate, estimate_date: '2026-12-26', valid_days: 30, expiry_date };
  expect(estimateDocument(estimate, totals, { name: '' })).toContain(term);
});

test('a selection of scopes is priced alike on the cover, in the summary and in the workbook', () => {
  const head = { province: 'BC', labour_burden_pct: 20, bond_pct: 1, allowance_handling_pct: 10, include_tax: 1 };
  const permit = { qty: 1, material_rate: 300, is_allowance: 1 };
  const bid = treeWith(head, [
    [{ name: 'Roofing', equipment_amount: 500 }, [{}, { qty: 1, labour_rate: 500, material_rate: 1000 }, permit]],
    [{ name: 'Painting' }, [{}, { qty: 1, labour_rate: 2000 }]],
  ]);
  const priced = calcEstimateTotals(bid);
  const selectedScopeIds = [bid.trades[0].client_id];
  const lastRow = estimateWorkbook(bid.estimate, priced, selectedScopeIds).at(-1)!.rows.at(-1);
  expect(lastRow).toMatchObject([{ value: 'TOTAL BID (selected scopes)' }, {}, {}, { value: 3498.35 }]);

  const text = estimateDocument(bid.estimate, priced, { name: '' }, { selectedScopeIds }).replace(/(<[^>]*>|\s)+/g, ' ');
  const steps = [
    'Direct Cost Subtotal $2,000.00 Labour Burden $250.00 PST 7% (on PST-applicable materials) $105.00 Overhead (10%) $225.00',
    'Allowances (pass-through) $300.00 Allowance Handling (10%) $30.00 Bond (1%, pass-through) $32.99 GST/HST/Tax $166.59 TOTAL BID $3,498.35',
  ];
  for (const part of ['applicable taxes $3,498.35', ...steps]) expect(text).toContain(part);
  expect(text).not.toContain('Painting');
});
