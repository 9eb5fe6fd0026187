/** Reads a list of quantities and rates from a workbook or CSV text. */
import { cellNumber } from '../../../../rules/values/read-number.ts';
import { normalized } from '../../../../rules/values/values.ts';
import { decodeText, findColumns, openFirstSheet, readCsv, separatorOf, sheetLines, withDecimalPoints } from '../../../kit/index.ts';
import type { QuantityRow } from '../added-rows.ts';

const COLUMNS = {
  name: { patterns: [/^(name|description|component)$/] },
  qty: { patterns: [/^(qty|quantity)$/] },
  unit: { patterns: [/^unit$/] },
  labour: { patterns: [/labou?r|^lab$/] },
  // At the start of a word: "Estimated Cost" has these letters too.
  material: { patterns: [/(^|[^a-z])mat|material/] },
  subcategory: { patterns: [/subcategory|^category$|^subcat$/] },
};

/** With an error there are no rows. `text` is what was read, unless it was a workbook. */
export interface QuantityList {
  rows: QuantityRow[];
  leftOut?: string;
  error?: string;
  text?: string;
}

const refusal = (error: string): QuantityList => ({ rows: [], error });

const TOTAL = /^((sub|sous|grand)[\s-]*)?totals?( général)?\W*$/i;

/**
 * Leaves out the rows that only add up the quantities above them, or those of their section: they would be priced a second time.
 * `leftOut` names them to the user.
 */
export function withoutTotals<Row>(rows: readonly Row[], nameOf: (row: Row) => string, quantityOf: (row: Row) => number) {
  let [sum, sectionSum] = [0, 0];
  const totals = new Set<string>();
  const kept = rows.filter(row => {
    const quantity = quantityOf(row);
    const isSum = quantity !== 0 && [sum, sectionSum].some(above => Math.abs(above - quantity) < 0.01);
    if (isSum && TOTAL.test(nameOf(row).trim())) {
      totals.add(nameOf(row).trim());
      sectionSum = 0;
      return false;
    }
    sum += quantity;
    sectionSum += quantity;
    return true;
  });
  return { kept, leftOut: totals.size > 0 ? `Left out as totals: ${[...totals].join(', ')}` : undefined };
}

function parseQuantityRows([header, ...lines]: readonly unknown[][]): QuantityList {
  if (lines.length === 0) return refusal('Need at least a header row and one data row');
  const column = findColumns(header, COLUMNS);
  if (column.name < 0) return refusal('Sheet must have a "Name" column');
  const named = lines
    .map(cells => ({
      name: String(cells[column.name] ?? '').trim(),
      qty: cellNumber(cells[column.qty]),
      unit: normalized(cells[column.unit]) || 'sqft',
      labour_rate: cellNumber(cells[column.labour]),
      material_rate: cellNumber(cells[column.material]),
      subcategory: String(cells[column.subcategory] ?? ''),
    }))
    .filter(row => row.name);
  const { kept: rows, leftOut } = withoutTotals(
    named,
    row => row.name,
    row => row.qty,
  );
  return rows.length > 0 ? { rows, leftOut } : refusal('No valid rows found');
}

export function readQuantityText(text: string): QuantityList {
  if (!text.trim()) return { rows: [], text };
  const lines = readCsv(text, { trim: true });
  const { qty, labour, material } = findColumns(lines[0] ?? [], COLUMNS);
  return { ...parseQuantityRows(withDecimalPoints(separatorOf(text), lines, [qty, labour, material])), text };
}

export async function readQuantityFile(file: File): Promise<QuantityList> {
  if (!/\.xlsx?$/i.test(file.name)) {
    const text = decodeText(await file.arrayBuffer());
    return text.trim() ? readQuantityText(text) : parseQuantityRows([]);
  }
  try {
    const sheet = await openFirstSheet(file);
    if (!sheet) throw new Error('No worksheet found in the file');
    return parseQuantityRows(sheetLines(sheet));
  } catch (error) {
    return refusal(`Could not read Excel file: ${(error as Error).message}`);
  }
}
