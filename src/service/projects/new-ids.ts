import { isNothing } from '../../rules/values/values.ts';
import { type Reference, referencesOf } from '../../schema/belonging.ts';
import { type TableName, tables } from '../../schema/tables.ts';

export type Key = number | string;
export type StoredRow = Record<string, unknown>;
export type ProjectRows = Partial<Record<TableName, StoredRow[]>>;

/** What stands for the old ids where rows of one project become rows of another. */
export interface NewIds {
  project: number;
  rows: Map<TableName, Map<string, Key>>;
}

export const newIdOf = (ids: NewIds, table: TableName, old: unknown): Key | undefined => ids.rows.get(table)?.get(String(old));

export const isEmptyReference = (value: unknown) => isNothing(value) || value === 0;

/** The new value of a reference; nothing when the row that it named did not come along. */
export function newReference(ids: NewIds, { table }: Reference, old: unknown): unknown {
  if (table === 'projects') return ids.project;
  if (!table || isEmptyReference(old)) return null;
  // A pin names a deficiency by its number or describes it in words.
  const isWords = tables[table].numbered && typeof old === 'string' && !/^\d+$/.test(old);
  return newIdOf(ids, table, old) ?? (isWords ? old : null);
}

/** The row with its own id and all its references as they are in the new project; with `known`, only those columns of it. */
export function renamed(table: TableName, row: StoredRow, ids: NewIds, known?: Set<string>): StoredRow {
  const copy: StoredRow = { id: newIdOf(ids, table, row.id) };
  for (const column in row) if (column !== 'id' && (!known || known.has(column))) copy[column] = row[column];
  for (const reference of referencesOf(table)) {
    const { column } = reference;
    if (column in copy || reference.table === 'projects') copy[column] = newReference(ids, reference, row[column]);
  }
  return copy;
}
