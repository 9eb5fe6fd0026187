import { DISPLAY_NAME } from '../../../data/product.ts';
import { toIsoDate } from '../../../rules/values/dates.ts';
import { isNothing } from '../../../rules/values/values.ts';
import type { Settings } from '../data/app-context.ts';
import type { Cell, Key } from '../data/cell.ts';
import type { Tone } from '../data/choices.ts';
import { Html, html } from './html.ts';
import { logoImage, type PrintDocument, page } from './page.ts';

/** Financial reports on paper: in colour, and with signs and rules that say the same in grey. */

export interface PrintedColumn<Row, Value = Cell | Html> {
  label: string;
  key?: Key<Row>;
  value?: (row: Row) => Value;
  as?: (value: Cell) => string;
  align?: 'right' | 'center';
  tone?: (row: Row) => Tone | undefined;
  strong?: true;
  /** A head above the label, spanning the neighbouring columns that have the same. */
  over?: string;
  /** How the total is written and coloured where that differs from the rows; false leaves its cell empty. */
  total?: false | Pick<PrintedColumn<Row>, 'as' | 'tone'>;
}

interface PrintedRows<Row> {
  columns: readonly PrintedColumn<Row>[];
  rows: readonly Row[];
  /** The sums, under the columns with the same `key`. */
  total?: Partial<Row>;
  /** Spans the columns before the first sum (TOTAL). */
  totalLabel?: string;
  /** Stands across a table without rows. */
  empty?: string;
  rowClass?: (row: Row) => string | undefined;
  className?: string;
}

interface ReportCell {
  content: string | Html;
  tone?: Tone;
}

function cellOf<Row>({ key, value, as, tone }: PrintedColumn<Row>, row: Row): ReportCell {
  const found = value ? value(row) : key && (row[key] as Cell);
  const content = found instanceof Html ? found : as ? as(found) : isNothing(found) ? '—' : String(found);
  return { content, tone: content === '—' ? undefined : tone?.(row) };
}

/** The cell of a column in the total row; nothing where the column has no sum. */
export function totalCell<Row>(column: PrintedColumn<Row>, total: Partial<Row>): ReportCell | undefined {
  if (column.total === false || !column.key || isNothing(total[column.key])) return undefined;
  return cellOf({ ...column, ...column.total, value: undefined }, total as Row);
}

const ALIGN_CLASSES = { right: 'num', center: 'center' };
const TONE_CLASSES: Partial<Record<Tone, string>> = { green: 'pos', red: 'neg' };

function classOf<Row>({ align, strong }: PrintedColumn<Row>, tone?: Tone): string {
  return [align && ALIGN_CLASSES[align], strong && 'strong', tone && (TONE_CLASSES[tone] ?? `text-${tone}`)].filter(Boolean).join(' ');
}

const dataCell = <Row>(column: PrintedColumn<Row>, cell: ReportCell | undefined) =>
  html`<td class="${classOf(column, cell?.tone)}">${cell?.content}</td>`;

function headRows<Row>(columns: readonly PrintedColumn<Row>[]): Html {
  const head = (column: PrintedColumn<Row>, rowspan = 1) => html`<th class="${classOf(column)}" rowspan="${rowspan}">${column.label}</th>`;
  const under = columns.filter(column => column.over);
  if (under.length === 0) return html`<tr>${columns.map(column => head(column))}</tr>`;
  const top = columns.map((column, index) => {
    if (!column.over) return head(column, 2);
    const span = under.filter(other => other.over === column.over).length;
    return columns[index - 1]?.over !== column.over && html`<th class="center" colspan="${span}">${column.over}</th>`;
  });
  return html`<tr>${top}</tr><tr>${under.map(column => head(column))}</tr>`;
}

function totalRow<Row>(columns: readonly PrintedColumn<Row>[], total: Partial<Row>, label: string): Html {
  const cells = columns.map(column => totalCell(column, total));
  const span = Math.max(1, cells.findIndex(Boolean));
  const sums = columns.map((column, index) => index >= span && dataCell(column, cells[index]));
  return html`<tr class="total total-row"><td colspan="${span}">${label}</td>${sums}</tr>`;
}

export function printedTable<Row>({ columns, rows, total, totalLabel = 'TOTAL', empty, rowClass, className }: PrintedRows<Row>): Html {
  const line = (row: Row) => html`<tr class="${rowClass?.(row)}">${columns.map(column => dataCell(column, cellOf(column, row)))}</tr>\n`;
  return html`<table class="${className}"><thead>${headRows(columns)}</thead><tbody>
${rows.map(line)}${rows.length === 0 && empty && html`<tr><td class="center" colspan="${columns.length}">${empty}</td></tr>`}
${total && totalRow(columns, total, totalLabel)}</tbody></table>`;
}

/** What the markup of `printedTable` needs in any document, and the rules for page breaks. */
export const PRINTED_TABLE_CSS = `
* { box-sizing: border-box; print-color-adjust: exact; }
table { width: 100%; border-collapse: collapse; }
thead { display: table-header-group; }
tr { break-inside: avoid; }
tr.total-row { break-before: avoid; }
td { overflow-wrap: anywhere; }
td:not(:first-child) { overflow-wrap: break-word; }
h1, h2, h3 { break-after: avoid; }
th { text-align: left; }
.num { text-align: right; font-variant-numeric: tabular-nums; }
td.num { white-space: nowrap; }
.center { text-align: center; }
.pos { color: #059669; font-weight: 500; }
.neg { color: #dc2626; font-weight: 500; }
td.strong, .total > td { font-weight: bold; }
.missing { padding: 4pt 8pt; color: #92400e; background: #fffbeb; border-left: 2pt solid #d97706; break-after: avoid; }
`;

const REPORT_CSS = `${PRINTED_TABLE_CSS}
body { margin: 0; color: #1e293b; font: 10.5pt Arial, sans-serif; }
h1 { margin: 0 0 6pt; padding-bottom: 4pt; color: #1e3a5f; font-size: 16pt; border-bottom: 1.5pt solid #1e3a5f; }
.issuer { display: flex; gap: 8pt; align-items: center; margin-bottom: 10pt; font-weight: bold; }
.logo { max-width: 180pt; max-height: 30pt; }
h2 { margin: 14pt 0 6pt; padding-bottom: 3pt; color: #1e3a5f; font-size: 12pt; border-bottom: 0.5pt solid #cbd5e1; }
p { margin: 0 0 8pt; color: #64748b; font-size: 9pt; }
table { margin-bottom: 10pt; font-size: 9pt; }
th { padding: 4pt 5pt; color: #fff; font-size: 8pt; font-weight: 600; letter-spacing: 0.02em; text-transform: uppercase; background: #1e3a5f; }
td { padding: 3pt 5pt; vertical-align: middle; border-bottom: 0.5pt solid #e2e8f0; }
td:first-child { min-width: 80pt; }
tbody > tr:nth-child(even) > td { background: #f8fafc; }
tbody > tr.total > td { background: #f1f5f9; border-top: 1.5pt solid #1e3a5f; }
.footer { display: flex; justify-content: space-between; margin-top: 16pt; padding-top: 6pt; color: #94a3b8; font-size: 8pt; border-top: 0.5pt solid #e2e8f0; }
`;

/** The page of a financial report. `title` is also the file name that is proposed for its PDF. */
export function reportDocument(
  title: string,
  settings: Settings,
  blocks: readonly (Html | false | undefined)[],
  now = new Date(),
): PrintDocument {
  const head = html`<div class="issuer">${logoImage(settings)}${settings['company_name']}</div>`;
  const footer = html`<div class="footer" data-pp-footer><span>${DISPLAY_NAME} — Confidential</span><span>${toIsoDate(now)}</span></div>`;
  return page({ title, settings, head, footer, margins: '0.6in', baseCss: REPORT_CSS }, blocks);
}
