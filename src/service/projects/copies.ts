import { randomUUID } from 'node:crypto';
import { sumOf } from '../../rules/values/values.ts';
import { belongingTables, referencesOf } from '../../schema/belonging.ts';
import { type TableName, tables } from '../../schema/tables.ts';
import { value } from '../core/database.ts';
import { columns, insertRow } from '../core/writer.ts';
import { textsThatNameRows } from './named-in-text.ts';
import { type Key, type NewIds, newReference, type ProjectRows, withNewIds } from './new-ids.ts';

function numbering(table: TableName): () => Key {
  if (!tables[table].numbered) return randomUUID;
  const last = value<number>(
    `select max(coalesce((select max(id) from ${table}), 0), coalesce((select seq from sqlite_sequence where name = '${table}'), 0))`,
  );
  // Some tables reserve id 1 for a company-wide row.
  let id = Math.max(1, last ?? 0);
  return () => ++id;
}

/** Drops rows whose required reference is missing, and in turn the rows that require those. */
function dropIncomplete(copied: ProjectRows, ids: NewIds): void {
  for (let dropped = true; dropped; ) {
    dropped = false;
    for (const table of belongingTables) {
      const all = copied[table] ?? [];
      const required = referencesOf(table).filter(reference => reference.required);
      const whole = all.filter(row => required.every(reference => newReference(ids, reference, row[reference.column]) !== null));
      if (whole.length === all.length) continue;
      const numbers = ids.rows.get(table)!;
      ids.rows.set(table, new Map(whole.map(({ id }) => [String(id), numbers.get(String(id))!])));
      copied[table] = whole;
      dropped = true;
    }
  }
}

/**
 * Inserts one project's rows into another, with new ids and remapped references. `ids` holds the mappings known beforehand and
 * receives those of the copied rows. Returns the number of skipped rows.
 */
export function insertCopies(rows: ProjectRows, ids: NewIds): number {
  const copied: ProjectRows = {};
  for (const table of belongingTables) {
    if (!rows[table]?.length || columns(table).size === 0) continue;
    // Rows without an id are keyed by their index.
    const all = rows[table].map((row, index) => ({ ...row, id: row.id ?? `unnumbered ${index}` }));
    copied[table] = all;
    // Ids are assigned before any insert, so that rows can refer to each other in any order.
    const nextId = numbering(table);
    ids.rows.set(table, new Map(all.map(row => [String(row.id), nextId()])));
  }
  const count = () => sumOf(Object.values(copied), all => all?.length ?? 0);
  const offered = count();
  dropIncomplete(copied, ids);

  const inTexts = textsThatNameRows(copied, ids);
  for (const table of belongingTables) {
    const known = columns(table);
    const translations = Object.entries(inTexts[table] ?? {});
    for (const row of copied[table] ?? []) {
      const copy = withNewIds(table, row, ids, known);
      for (const [column, translate] of translations) if (typeof copy[column] === 'string') copy[column] = translate(copy[column]);
      insertRow(table, copy);
    }
  }
  return offered - count();
}
