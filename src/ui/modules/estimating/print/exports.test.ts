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
const firstScope = [tree.trades[0].client_id];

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

test('a selection of scopes has a total of its own, with their equipment', () => {
  const lastRow = estimateWorkbook(tree.estimate, totals, firstScope).at(-1)!.rows.at(-1);
  expect(lastRow).toMatchObject([{ value: 'TOTAL BID (selected scopes)' }, {}, {}, { value: 1155 }]);

  const text = estimateDocument(tree.estimate, totals, { name: '' }, { selectedScopeIds: firstScope }).replace(/(<[^>]*>|\s)+/g, ' ');
  for (const part of ['GST/HST extra $5,775.00', 'Direct Cost Subtotal $1,000.00', 'TOTAL BID $1,270.50']) expect(text).toContain(part);
  expect(text).not.toContain('History');
});
