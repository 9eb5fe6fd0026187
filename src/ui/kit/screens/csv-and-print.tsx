import { Download, Printer } from 'lucide-react';
import { todayIso } from '../../../rules/values/dates.ts';
import { useAppContext } from '../data/app-context.ts';
import type { Key } from '../data/cell.ts';
import { companyMoney, orDash } from '../data/formats.ts';
import { ActionButton } from '../dialogs/act.tsx';
import { toast } from '../dialogs/toast.tsx';
import type { FieldKind } from '../form/fields.ts';
import { csvText, LIST_CSV } from '../import-export/csv.ts';
import { downloadFile } from '../import-export/export.tsx';
import { type Column, cellOf } from '../table/columns.ts';
import type { ListContext, ListState, Row } from './list-state.ts';
import type { ExportOptions } from './options.ts';

type Export = ExportOptions<Row, ListContext>;

interface ExportButtonProps extends Pick<ListState, 'options' | 'list'> {
  of: string | Export;
}

/** How the values of these fields are printed. */
const WRITTEN: { [Kind in FieldKind]?: (value: unknown) => string } = {
  money: orDash(companyMoney),
  flag: value => (Number(value) ? 'Yes' : '—'),
};

/** The columns for export and print: stored values with their labels. */
function exportColumns({ columns }: Export, { options, list }: ExportButtonProps, rows: readonly Row[]) {
  const { context } = list;
  const chosen = columns === 'stored' ? (Object.keys(rows[0] ?? {}) as Key<Row>[]) : (columns ?? options.columns);
  return chosen.flatMap(declared => {
    const column: Column<Row, ListContext> = typeof declared === 'string' ? { key: declared } : declared;
    if (column.paper === false || !(column.key ?? column.value)) return [];
    const field = options.fields?.find(candidate => candidate.key === column.key);
    return {
      label: columns === 'stored' ? column.key! : (column.paper ?? column.label ?? field?.short ?? field?.label ?? column.key ?? ''),
      value: (row: Row) => cellOf(column, row, context),
      align: column.align ?? (field?.kind === 'money' || field?.kind === 'number' ? 'right' : undefined),
      as: column.as ?? (field && WRITTEN[field.kind]),
    };
  });
}

const exportOf = ({ of }: ExportButtonProps): Export => (typeof of === 'string' ? { name: of } : of);
const nameOf = ({ name }: Export, context: ListContext) => (typeof name === 'function' ? name(context) : name);

export function CsvButton(props: ExportButtonProps) {
  const { list } = props;
  const csv = exportOf(props);
  const run = () => {
    const rows = list.inOrder(list.context.shown);
    if (rows.length === 0 && !csv.file) return void toast.error('No data to export');
    const text = csvText(exportColumns(csv, props, rows), rows, csv.form ?? LIST_CSV);
    const fileName = csv.file?.(list) ?? `${nameOf(csv, list.context)}-${todayIso()}.csv`;
    downloadFile(text, fileName, 'text/csv;charset=utf-8', 'Exported to CSV');
  };
  return <ActionButton label={csv.label ?? 'Export CSV'} icon={<Download />} run={run} />;
}

export function PrintButton(props: ExportButtonProps) {
  const { options, list } = props;
  const { project } = useAppContext();
  const print = exportOf(props);
  const run = async () => {
    const { printTable } = await import('../print/index.ts');
    const { context } = list;
    const rows = list.inOrder(context.shown);
    await printTable({
      title: nameOf(print, context),
      columns: exportColumns(print, props, rows),
      rows,
      outOf: context.rows.length,
      summary: print.summary?.(context),
      project: options.parent === null ? undefined : project,
      topic: print.topic,
    });
  };
  return <ActionButton label={print.label ?? 'Print'} icon={<Printer />} run={run} />;
}
