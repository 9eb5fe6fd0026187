import ExcelJS from 'exceljs';
import { expect, it } from 'vitest';
import { generateBidTrackerExcel } from './workbook.ts';

it('writes amounts as numbers, what is missing as empty cells, and the summary by group', async () => {
  const bytes = await generateBidTrackerExcel([
    { project_name: '=Arena', client: ' Acme', status: 'Lost', bid_amount: 105_000, winning_amount: 100_000, loss_reason: 'Price' },
    { project_name: 'Depot', client: 'Acme', status: 'Won', estimated_value: 2_000 },
    { project_name: 'Clinic', status: 'Active' },
  ]);
  const book = await new ExcelJS.Workbook().xlsx.load(bytes.buffer);
  const bids = book.getWorksheet('Bids')!;
  expect(['A2', 'H2', 'I2', 'N2', 'N3'].map(address => bids.getCell(address).value)).toEqual(['=Arena', null, 105_000, 5, null]);
  expect([bids.getCell('I2').numFmt, bids.getRow(1).height, bids.autoFilter]).toEqual(['"$"#,##0.00', 20, 'A1:P1']);

  const summary: unknown[][] = [];
  book.getWorksheet('Summary')!.eachRow(row => summary.push((row.values as unknown[]).slice(1)));
  expect(summary).toContainEqual(['Acme', 2, 1, 1, 0.5, 107_000, 2_000, 5]);
  expect(summary).toContainEqual(['—', 1, 0, 0, undefined, 0, 0]);
  expect(summary.at(-1)).toEqual(['Price', 1, 1]);
});
