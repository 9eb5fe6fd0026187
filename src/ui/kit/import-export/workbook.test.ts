import ExcelJS from 'exceljs';
import { expect, it } from 'vitest';
import { listSheet, MONEY_FORMAT, openFirstSheet, sheetNames, type Worksheet, workbookBytes } from './workbook.ts';

it('writes a list with a merged title, amounts as numbers and their sum', async () => {
  const columns = [
    { label: 'Bid', value: (bid: [string, number]) => bid[0] },
    { label: 'Amount', value: (bid: [string, number]) => bid[1], format: MONEY_FORMAT, total: true as const },
  ];
  const sheet = listSheet(
    'Bids',
    columns,
    [
      ['=Fire Hall', 0.1],
      ['Lofts', 0.2],
    ],
    { above: [[{ value: 'Open bids', span: 2 }]] },
  );
  const book = await new ExcelJS.Workbook().xlsx.load((await workbookBytes([sheet])).buffer);
  const cell = (address: string) => book.getWorksheet('Bids')!.getCell(address);
  expect(cell('B1').master.value).toBe('Open bids');
  expect(['A2', 'A3', 'A5', 'B5'].map(address => cell(address).value)).toEqual(['Bid', '=Fire Hall', 'Total', 0.3]);
  expect(cell('B4').numFmt).toBe(MONEY_FORMAT);
});

it('gives every sheet a name that a workbook accepts', () => {
  const long = 'Exterior insulation and finish system';
  expect(sheetNames(['Walls', 'walls', 'History', "Walls 9'", 'A/B', long, long])).toEqual([
    'Walls',
    'walls (2)',
    'History (2)',
    'Walls 9_',
    'A-B',
    'Exterior insulation and finish ',
    'Exterior insulation and fin (2)',
  ]);
});

it('does not read drop-down lists, which can apply to millions of cells', async () => {
  const list = { type: 'list' as const, formulae: ['"sqft,lf"'] };
  const finish: Worksheet['finish'] = sheet => Object.assign(sheet.getCell('B1'), { dataValidation: list });
  const bytes = await workbookBytes([{ name: 'Prices', rows: [['Board', 'sqft']], finish }]);
  const cell = (await openFirstSheet(new Blob([bytes])))!.getCell('B1');
  expect([cell.value, cell.dataValidation]).toEqual(['sqft', undefined]);
});
