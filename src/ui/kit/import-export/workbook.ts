import type { CellValue } from 'exceljs';
import type { SheetCell, SheetRow } from '../../../rules/billing/invoice-sheets.ts';
import type { Cell } from '../data/cell.ts';
import { downloadFile } from './export.tsx';

export interface Worksheet {
  name: string;
  rows: Cell[][];
  /** Widths in characters. */
  widths?: number[];
}

const emptyWorkbook = async () => {
  const { Workbook } = await import('exceljs');
  return new Workbook();
};

/** An Excel workbook, first row of each sheet in bold. */
export async function saveWorkbook(sheets: readonly Worksheet[], name: string): Promise<void> {
  const book = await emptyWorkbook();
  for (const { name: title, rows, widths = [] } of sheets) {
    const sheet = book.addWorksheet(title.replace(/[[\]*?:/\\]/g, '-').slice(0, 31));
    sheet.addRows(rows.map(row => row.map(cell => cell ?? '')));
    sheet.getRow(1).font = { bold: true };
    sheet.views = [{ state: 'frozen', ySplit: 1 }];
    for (const [at, width] of widths.entries()) sheet.getColumn(at + 1).width = width;
  }
  downloadFile(
    await book.xlsx.writeBuffer(),
    name.endsWith('.xlsx') ? name : `${name}.xlsx`,
    'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  );
}

/** What a cell shows: of a formula its result, of a day YYYY-MM-DD. */
function shownIn(value: CellValue): SheetCell {
  if (value === null || value === undefined) return '';
  if (value instanceof Date) return value.toISOString().slice(0, 10);
  if (typeof value !== 'object') return typeof value === 'number' ? value : String(value);
  if ('richText' in value) return value.richText.map(part => part.text).join('');
  if ('text' in value) return shownIn(value.text);
  return 'result' in value ? shownIn(value.result) : '';
}

/** The first sheet of a workbook, its first row taken as the headings. */
export async function readFirstSheet(file: Blob): Promise<{ headers: string[]; rows: SheetRow[] }> {
  const book = await emptyWorkbook();
  try {
    await book.xlsx.load(await file.arrayBuffer());
  } catch {
    throw new Error('it is no Excel workbook (.xlsx), or is protected with a password. Save an older one as .xlsx first.');
  }
  const lines: SheetCell[][] = [];
  book.worksheets[0]?.eachRow(row => lines.push(Array.from({ length: row.cellCount }, (_, at) => shownIn(row.getCell(at + 1).value))));
  const [head = [], ...rest] = lines;
  const headers = head.map(cell => String(cell).trim());
  return {
    headers: headers.filter(Boolean),
    rows: rest.map(line => Object.fromEntries(headers.flatMap((header, at) => (header ? [[header, line[at] ?? '']] : [])))),
  };
}
