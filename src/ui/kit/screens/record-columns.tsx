import { Check, Pencil, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';
import { idInWords } from '../../../rules/values/text.ts';
import { isNothing } from '../../../rules/values/values.ts';
import { StatusBadge } from '../controls/cards.tsx';
import { InlineStatusSelect } from '../controls/status-select.tsx';
import type { Cell, Key } from '../data/cell.ts';
import { type Option, optionFor, optionsIn } from '../data/choices.ts';
import { companyMoney, orDash } from '../data/formats.ts';
import type { Outcome } from '../data/outcome.ts';
import { ActionButton } from '../dialogs/act.tsx';
import { fileName } from '../files/file-names.ts';
import type { Field } from '../form/fields.ts';
import { type Column, cellOf, cellText } from '../table/columns.ts';
import { ActionButtons } from './action-buttons.tsx';
import type { Action, RecordColumn, RecordList } from './options.ts';
import type { Texts } from './records.ts';

/** "created_at" → "Created At" */
const inWords = (key: string) => idInWords(key.replaceAll('_', '-'));

/** Computes context-dependent options once for all rows. */
function optionsOnce<F>(work: (context: F) => readonly Option[]): (context: F) => readonly Option[] {
  let last: { context: F; options: readonly Option[] } | undefined;
  return context => {
    if (last?.context !== context) last = { context, options: work(context) };
    return last!.options;
  };
}

/** A column's default alignment and format, derived from its field. */
function defaultsFromField<Row, F>(column: Column<Row, F>, field: Field<Row, F> | undefined): Partial<Column<Row, F>> {
  const valueIn = (row: Row, context: F) => cellOf(column, row, context);
  switch (field?.kind) {
    case 'money':
      return { align: 'right', as: orDash(companyMoney) };
    case 'number': {
      const written = (value: Cell) => (field.fraction ? `${Number((Number(value) * 100).toPrecision(12))}%` : String(value));
      return { align: 'right', as: value => (isNothing(value) ? '—' : written(value)) };
    }
    case 'date':
    case 'time':
    case 'dateTime':
      return { fit: true };
    case 'flag':
      return { align: 'center', show: (row, context) => (valueIn(row, context) ? <Check className="text-green" aria-label="Yes" /> : '—') };
    case 'file':
      return { show: (row, context) => fileName(valueIn(row, context) as string) || '—' };
    case 'choice': {
      const { options } = field;
      if (typeof options !== 'object') {
        const known = optionsOnce((context: F) => optionsIn(options, context));
        return { show: (row, context) => optionFor(known(context), valueIn(row, context))?.label ?? cellText(column, row, context) };
      }
      if (!options.options.some(option => option.tone)) return { as: value => options.label(value) || '—' };
      return { show: (row, context) => <StatusBadge status={valueIn(row, context)} of={options} /> };
    }
    default:
      return {};
  }
}

/** Completes a list's columns: labels and formats come from the fields, and inline choices get their control. */
export function recordColumns<Row extends { id: number }, F>(
  columns: readonly (Key<Row> | RecordColumn<Row, F>)[],
  fields: readonly Field<Row, F>[],
  actions: readonly Action<Row, Row, F>[],
  list: RecordList<Row, F>,
  mayWrite: boolean,
): Column<Row, F>[] {
  return columns.map(declared => {
    const column: RecordColumn<Row, F> = typeof declared === 'string' ? { key: declared } : declared;
    const field = fields.find(candidate => candidate.key === column.key);
    const full: RecordColumn<Row, F> = {
      ...defaultsFromField(column, field),
      label: field?.short ?? field?.label ?? (column.key && inWords(column.key)),
      ...column,
    };
    const { inline, control, key } = column;
    const acting = actions.filter(action => key && action.column === key && (mayWrite || action.reads));
    if (acting.length > 0) {
      const value = (row: Row) => (full.show ?? ((record: Row) => cellText(full, record, list.context)))(row, list.context);
      const acts = (row: Row) => acting.some(action => !action.when || action.when(row, list.context));
      return { ...full, show: row => (acts(row) ? <ActionButtons of={acting} on={row} list={list} /> : value(row)) };
    }
    if (control && mayWrite) return { ...full, show: row => control(row, list) };
    if (!inline || !key || !mayWrite) return full;
    return {
      ...full,
      show: row => (
        <Inline
          row={row}
          name={key}
          field={field}
          list={list}
          inline={inline}
          title={`Change ${String(full.label ?? 'status').toLowerCase()}`}
        />
      ),
    };
  });
}

/** No success toast: the new value is feedback enough. */
const INLINE_SAVE_MESSAGES = { done: '', failed: 'Status update failed' };

interface InlineProps<Row, F> {
  row: Row;
  name: Key<Row>;
  field?: Field<Row, F>;
  list: RecordList<Row, F>;
  inline: NonNullable<RecordColumn<Row, F>['inline']>;
  title: string;
}

function Inline<Row extends { id: number }, F>({ row, name, field, list, inline, title }: InlineProps<Row, F>): ReactNode {
  const change = async (picked: string): Promise<Outcome<unknown>> => {
    const changes = inline === true ? ({ [name]: picked } as Partial<Row>) : inline(row, picked, list);
    return changes ? list.save({ ...changes, id: row.id } as Partial<Row>, INLINE_SAVE_MESSAGES) : { ok: false };
  };
  return (
    <InlineStatusSelect value={row[name] as string} options={optionsIn(field?.options, list.context)} onChange={change} title={title} />
  );
}

/** The checkbox column for bulk actions. */
export function tickColumn<Row extends { id: number }, F>(
  ticked: ReadonlySet<number>,
  setTicked: (ticked: ReadonlySet<number>) => void,
  shown: readonly Row[],
): Column<Row, F> {
  const all = shown.length > 0 && shown.every(row => ticked.has(row.id));
  const toggle = (id: number) => {
    const next = new Set(ticked);
    if (!next.delete(id)) next.add(id);
    setTicked(next);
  };
  return {
    width: 36,
    align: 'center',
    head: (
      <input type="checkbox" aria-label="All rows" checked={all} onChange={() => setTicked(new Set(all ? [] : shown.map(row => row.id)))} />
    ),
    show: row => <input type="checkbox" aria-label="This row" checked={ticked.has(row.id)} onChange={() => toggle(row.id)} />,
  };
}

/** The buttons at the end of each row. */
export function actionColumn<Row extends { id: number }, F>(
  actions: readonly Action<Row, Row, F>[] | undefined,
  list: RecordList<Row, F>,
  edits: boolean,
  removes: boolean,
  { editButton = 'Edit', removeButton = 'Delete' }: Partial<Texts<Row>>,
): Column<Row, F> {
  return {
    align: 'right',
    show: row => (
      <span className="row-actions">
        <ActionButtons of={actions?.filter(action => !action.column)} on={row} list={list} inRow />
        {edits && <ActionButton iconOnly label={editButton} icon={<Pencil />} run={() => list.edit(row)} />}
        {removes && <ActionButton iconOnly tone="danger" label={removeButton} icon={<Trash2 />} run={() => list.remove(row)} />}
      </span>
    ),
  };
}
