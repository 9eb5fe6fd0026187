import { isNothing } from '../../../rules/values/values.ts';
import type { Cell, Key } from '../data/cell.ts';
import { groupRows } from '../table/groups.ts';
import { Html, html } from './html.ts';

/** Compatible with a screen column, but a value may also be `Html`. */
export interface PaperColumn<Row> {
  key?: Key<Row>;
  value?: (row: Row, ...context: never[]) => unknown;
  as?: (value: Cell) => string;
  label?: string;
  paper?: string | false;
  align?: 'right' | 'center';
}

interface TableMore<Row> {
  /** The sums, under their columns. */
  total?: Partial<Row>;
  /** Custom footer rows. */
  foot?: unknown;
  empty?: string;
  groups?: (row: Row) => string;
  note?: string;
  /** Lines to be filled in by hand. */
  blankRows?: number;
}

interface Head {
  label: string;
  align?: 'right' | 'center';
  /** A CSS width. */
  width?: string;
}

export const valueOrDash = (value: unknown): unknown => (isNothing(value) ? '—' : value);

const plain = (content: unknown) => (content instanceof Html ? String(content).replace(/<[^>]*>/g, '') : String(content ?? ''));

const named = (...names: unknown[]) => {
  const classes = names.filter(Boolean).join(' ');
  return classes && html` class="${classes}"`;
};

/** A long word that must be allowed to break anywhere, or it would squeeze the other columns. */
export const UNBROKEN = /\S{30}/;

const SHORT = /^.{0,12}$/;

/** Dates, numbers and short words never wrap. */
export function cell(content: unknown, name?: string): Html {
  const text = plain(content);
  return html`<td${named(name, SHORT.test(text) ? 'short' : UNBROKEN.test(text) && 'unbroken')}>${content}</td>`;
}

/** A placeholder row across all columns, for an empty table. */
export const nothing = (text: string, columns: number): Html => html`<tr><td class="center empty" colspan="${columns}">${text}</td></tr>`;

/** A table whose rows you write yourself. */
export const ledger = (columns: readonly Head[], rows: unknown): Html => html`<table>
<colgroup>${columns.map(({ width }) => html`<col${width && html` style="width:${width}"`}>`)}</colgroup>
<thead><tr>${columns.map(({ label, align }) => html`<th${named(align)}>${label}</th>`)}</tr></thead>
<tbody>
${rows}
</tbody></table>`;

/** Character counts above which a text wraps, and above which it may fill a page. */
const LINE = 34;
export const LONG = 1500;

/** Each column's share of the width, based on its typical cell, so that one long note wraps instead of squeezing the other columns. */
function widthsOf(labels: readonly string[], rows: readonly number[][]): string[] {
  const needs = labels.map((label, index) => {
    const lengths = rows.map(row => row[index]!).sort((a, b) => a - b);
    const usual = lengths[Math.floor(lengths.length * 0.9)] ?? 0;
    const longestWord = Math.max(...label.split(/\s+/).map(word => word.length * 1.3));
    return (lengths.at(-1) ?? 0) > LONG ? 2 * LINE : Math.min(LINE, Math.max(usual, longestWord)) + 2;
  });
  const all = needs.reduce((sum, need) => sum + need, 0);
  return needs.map(need => `${((need / all) * 100).toFixed(1)}%`);
}

function contentOf<Row>({ key, value, as }: PaperColumn<Row>, row: Row): unknown {
  const content = value ? value(row) : key && row[key];
  return content instanceof Html || !as ? valueOrDash(content) : as(content as Cell);
}

const isSummed = <Row>({ key, value }: PaperColumn<Row>, total: Partial<Row>): boolean => {
  const sum = value ? value(total as Row) : key && total[key];
  return !isNothing(sum) && !Number.isNaN(sum);
};

export function table<Row>(declaredColumns: readonly PaperColumn<Row>[], rows: readonly Row[], more: TableMore<Row> = {}): Html {
  const { total, foot, empty = 'No records', groups, note, blankRows = 0 } = more;
  const columns = declaredColumns.filter(column => column.paper !== false);
  const labels = columns.map(({ paper, label, key }) => paper || (label ?? key ?? ''));
  const lengths: number[][] = [];
  const rowOfCells = (contents: unknown[], name?: string | false) =>
    html`<tr${named(name)}>${contents.map((content, index) => cell(content, columns[index]!.align))}</tr>\n`;
  const line = (row: Row) => {
    const contents = columns.map(column => contentOf(column, row));
    const long = contents.map(content => plain(content).length);
    lengths.push(long);
    return rowOfCells(contents, long.some(length => length > LONG) && 'long');
  };
  const body = [
    groups
      ? groupRows(rows, groups).map(({ key, rows: grouped }) => [
          html`<tr class="group"><td colspan="${columns.length}">${valueOrDash(key)}</td></tr>\n`,
          grouped.map(line),
        ])
      : rows.map(line),
    rows.length === 0 && blankRows === 0 && nothing(empty, columns.length),
    Array.from({ length: blankRows }, () =>
      rowOfCells(
        columns.map(() => ''),
        'by-hand',
      ),
    ),
    total &&
      rowOfCells(
        columns.map((column, index) => (isSummed(column, total) ? contentOf(column, total as Row) : index === 0 ? 'Total' : '')),
        'total-row',
      ),
    foot,
  ];
  const widths = widthsOf(labels, lengths);
  const heads = labels.map((label, index) => ({ label, align: columns[index]!.align, width: widths[index] }));
  return html`${ledger(heads, body)}${note && html`<p class="note">${note}</p>`}`;
}
