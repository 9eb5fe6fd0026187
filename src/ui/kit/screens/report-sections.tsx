import { ChevronDown } from 'lucide-react';
import type { ReactNode } from 'react';
import type { Cell } from '../data/cell.ts';
import { type Html, html } from '../print/html.ts';
import { type PrintedColumn, printedTable, totalCell } from '../print/report.ts';
import { type Column, cellText } from '../table/columns.ts';
import { Table } from '../table/table.tsx';

/** A part of a report, as it stands on the screen and on paper. It may lack either. */
export interface ReportSection {
  screen?: ReactNode;
  paper?: () => Html;
}

export interface ReportColumn<Row> extends PrintedColumn<Row, Cell> {
  /** A custom cell renderer for the screen. */
  show?: (row: Row) => ReactNode;
  /** What is different on paper; false: on the screen only. */
  paper?: false | Partial<PrintedColumn<Row>>;
}

interface ReportTable<Row> {
  title?: string;
  columns: readonly ReportColumn<Row>[];
  rows: readonly Row[];
  /** The sums, under the columns with the same `key`. */
  total?: Partial<Row>;
  totalLabel?: ReactNode;
  /** Stands in the body of a table without rows. */
  empty?: string;
  /** False where the order of the rows means something, as under a running balance. */
  sortable?: false;
}

function screenColumn<Row>(column: ReportColumn<Row>, total: Partial<Row> | undefined): Column<Row> {
  const plain: Column<Row> = { ...column, paper: undefined };
  const sum = total && totalCell(column, total);
  return {
    ...plain,
    width: undefined,
    show: column.show ?? (column.strong && (row => <strong>{cellText(plain, row, undefined)}</strong>)),
    footer: sum && (() => <span className={sum.tone && `text-${sum.tone}`}>{String(sum.content)}</span>),
  };
}

/** Figures in a table, with a total row that is coloured like its column. */
export function FigureTable<Row extends object>({ title, columns, rows, total, totalLabel = 'TOTAL', empty, sortable }: ReportTable<Row>) {
  return (
    <Table<Row>
      label={title}
      columns={columns.map(column => screenColumn(column, total))}
      data={rows}
      totalLabel={totalLabel}
      sortable={sortable}
      add={rows.length === 0 && empty && <span className="quiet">{empty}</span>}
    />
  );
}

/** A table of a report. `paperTitle` heads it on paper alone. */
export function reportTable<Row extends object>(table: Omit<ReportTable<Row>, 'totalLabel'> & { paperTitle?: string }): ReportSection {
  const { title, paperTitle = title } = table;
  return {
    screen: (
      <div className="card report-table">
        {title && <h3>{title}</h3>}
        <FigureTable {...table} />
      </div>
    ),
    paper() {
      const columns = table.columns.flatMap(column => (column.paper === false ? [] : { ...column, ...column.paper }));
      return html`${paperTitle && html`<h2>${paperTitle}</h2>`}${printedTable({ ...table, columns })}`;
    },
  };
}

/** Beside each other on the screen, one under the other on paper. */
export const sideBySide = (left: ReportSection, right: ReportSection): ReportSection => ({
  screen: (
    <div className="report-pair">
      {left.screen}
      {right.screen}
    </div>
  ),
  paper: () => html`${left.paper?.()}${right.paper?.()}`,
});

export interface Formula {
  label: string;
  formula: string;
  /** By label; the last is the result. */
  inputs: Record<string, string>;
  note: string;
}

/** How the figures of a report are computed, with what went into them. `remark` closes the panel under a bold lead. */
export const formulaPanel = (formulas: readonly Formula[], remark: { lead: string; text: string }): ReportSection => ({
  screen: (
    <details className="card explained">
      <summary>
        <strong>How these numbers are calculated</strong>
        <span className="quiet when-closed">Click to show formulas + inputs</span>
        <span className="quiet when-open">Click to hide formulas + inputs</span>
        <ChevronDown aria-hidden="true" />
      </summary>
      <div className="formulas">
        {formulas.map(({ label, formula, inputs, note }) => (
          <section key={label} className="formula">
            <h3>{label}</h3>
            <code>{formula}</code>
            <dl>
              {Object.entries(inputs).map(([name, value]) => (
                <div key={name}>
                  <dt>{name}</dt>
                  <dd>{value}</dd>
                </div>
              ))}
            </dl>
            <p className="quiet">{note}</p>
          </section>
        ))}
        <p>
          <strong>{remark.lead}</strong> {remark.text}
        </p>
      </div>
    </details>
  ),
});
