import type { Id, RecordRule, Saved } from '../../contract/operation.ts';
import { type Row, type TableName, tables } from '../../schema/tables.ts';
import { assertDeleteOpen } from './books-lock.ts';
import { inTransaction, rowById, rows, run } from './database.ts';
import { assertSafeIdentifier, upsert } from './writer.ts';

/** "-entry_date, id" → "entry_date desc, id" */
function ordered(order: string | undefined): string {
  if (!order) return '';
  const parts = order.split(',').map(part => part.trim());
  return ` order by ${parts.map(part => (part.startsWith('-') ? `${assertSafeIdentifier(part.slice(1))} desc` : assertSafeIdentifier(part))).join(', ')}`;
}
const limited = (limit: number | undefined) => (limit ? ` limit ${limit}` : '');

interface SaveSteps<T extends TableName> {
  /** Throws to refuse, or returns the record to write. `stored` is the row being updated. */
  before?(record: Saved<T>, stored?: Row<T>): Saved<T>;
  /** `saved` is the whole row as it is now, `stored` as it was. */
  after?(saved: Row<T>, stored?: Row<T>): void;
}

/** A save operation with hooks before and after the write, all in one transaction. */
export function saving<T extends TableName>(table: T, { before, after }: SaveSteps<T> = {}) {
  return (record: Saved<T>): { id: Id } => {
    if (!record || typeof record !== 'object') throw new Error('Nothing to save');
    return inTransaction(() => {
      const { id } = record as { id?: Id };
      const stored = id && (before || after) ? rowById(table, id) : undefined;
      const fields = before ? before(record, stored) : record;
      const stamp = 'updated_at' in tables[table].columns && { updated_at: new Date().toISOString() };
      const saved = upsert(table, { ...fields, ...stamp }, id);
      after?.(rowById(table, saved.id)!, stored);
      return saved;
    });
  };
}

interface RemoveSteps<T extends TableName> {
  before?(stored: Row<T>): void;
  after?(removed: Row<T>): void;
}

/** A delete operation with hooks, all in one transaction. No hook runs if the row is already gone. */
export function removing<T extends TableName>(table: T, { before, after }: RemoveSteps<T> = {}) {
  return (id: Id): { id: Id } =>
    inTransaction(() => {
      const stored = rowById(table, id);
      if (!stored) return { id };
      assertDeleteOpen(table, id);
      before?.(stored);
      run(`delete from ${table} where id = ?`, id);
      after?.(stored);
      return { id };
    });
}

type Handler = (...args: never[]) => unknown;

/** The handler of a generic record operation. */
export function recordHandler({ table, act, by, order, limit, all, parts = {} }: RecordRule): Handler {
  if (act === 'save') return saving(table);
  if (act === 'remove') {
    return removing(table, {
      before(stored) {
        const { id } = stored as { id: Id };
        for (const [part, column] of Object.entries(parts)) run(`delete from ${part} where ${assertSafeIdentifier(column)} = ?`, id);
      },
    });
  }
  const every = `select * from ${table}${ordered(all?.order ?? order)}${limited(all?.limit ?? (all ? undefined : limit))}`;
  if (!by) return () => rows(every);
  const ofParent = `select * from ${table} where ${assertSafeIdentifier(by)} = ?${ordered(order)}${limited(limit)}`;
  return (parent?: number | string | null) => {
    if (!parent) return all ? rows(every) : [];
    return rows(ofParent, parent);
  };
}
