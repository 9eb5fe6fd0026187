import { isNothing } from '../../rules/values/values.ts';
import { type Reference, referencesOf } from '../../schema/belonging.ts';
import type { TableName } from '../../schema/tables.ts';

export type Key = number | string;
export type StoredRow = Record<string, unknown>;
export type ProjectRows = Partial<Record<TableName, StoredRow[]>>;

/** Maps old ids to new ones when rows are copied to another project. */
export interface NewIds {
  project: number;
  rows: Map<TableName, Map<string, Key>>;
}

export const newIdOf = (ids: NewIds, table: TableName, old: unknown): Key | undefined => ids.rows.get(table)?.get(String(old));

const isEmptyReference = (value: unknown) => isNothing(value) || value === 0;

/** The new value of a reference; empty if the referenced row was not copied. */
export function newReference(ids: NewIds, { table, inWords }: Reference, old: unknown): unknown {
  if (table === 'projects') return ids.project;
  // A pin on a drawing names a deficiency by its number, describes it or leaves it open.
  if (inWords && typeof old === 'string' && !/^\d+$/.test(old)) return old;
  if (!table || isEmptyReference(old)) return null;
  return newIdOf(ids, table, old) ?? null;
}

/** The row with its id and references remapped to the new project. With `known`, only those columns are kept. */
export function withNewIds(table: TableName, row: StoredRow, ids: NewIds, known?: Set<string>): StoredRow {
  const copy: StoredRow = { id: newIdOf(ids, table, row.id) };
  for (const column in row) if (column !== 'id' && (!known || known.has(column))) copy[column] = row[column];
  for (const reference of referencesOf(table)) {
    const { column } = reference;
    if (column in copy || reference.table === 'projects') copy[column] = newReference(ids, reference, row[column]);
  }
  return copy;
}
