import type { RecordRule } from '../../contract/operation.ts';
import { tables } from '../../schema/tables.ts';
import { assertDeleteOpen } from './books-lock.ts';
import { inTransaction, rows, run } from './database.ts';
import { assertSafeIdentifier, upsert } from './writer.ts';

/** "-entry_date, id" → "entry_date desc, id" */
function ordered(order: string | undefined): string {
  if (!order) return '';
  const parts = order.split(',').map(part => part.trim());
  return ` order by ${parts.map(part => (part.startsWith('-') ? `${assertSafeIdentifier(part.slice(1))} desc` : assertSafeIdentifier(part))).join(', ')}`;
}
const limited = (limit: number | undefined) => (limit ? ` limit ${limit}` : '');

type Handler = (...given: never[]) => unknown;

/** The function behind a plain record operation. */
export function recordHandler({ table, act, by, order, limit, all, parts = {} }: RecordRule): Handler {
  if (act === 'save') {
    return (record: Record<string, unknown>) => {
      if (!record || typeof record !== 'object') throw new Error('Nothing to save');
      return upsert(table, 'updated_at' in tables[table].columns ? { ...record, updated_at: new Date().toISOString() } : record, record.id);
    };
  }
  if (act === 'remove') {
    return (id: number) =>
      inTransaction(() => {
        assertDeleteOpen(table, id);
        for (const [part, column] of Object.entries(parts)) run(`delete from ${part} where ${assertSafeIdentifier(column)} = ?`, id);
        run(`delete from ${table} where id = ?`, id);
        return { id };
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
