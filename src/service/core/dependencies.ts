import type { Columns } from '../../schema/columns.ts';
import { tables } from '../../schema/tables.ts';
import { caller } from './caller.ts';

/** Learns which tables each operation reads, so that after a write the windows read again only what may have changed. */

const tablesByMethod = new Map<string, Set<string>>();
const tablesBySql = new Map<string, string[]>();
const cascades = new Map<string, Set<string>>();

/** Every word of a statement that names a table. A column of the same name counts too, which only costs a needless read. */
function tablesIn(sql: string): string[] {
  const names = tablesBySql.get(sql) ?? [...new Set(sql.match(/\w+/g))].filter(word => Object.hasOwn(tables, word));
  tablesBySql.set(sql, names);
  return names;
}

/** Notes that the running operation depends on the tables of this statement. */
export function trackStatement(sql: string): void {
  const { method } = caller();
  if (!method) return;
  const known = tablesByMethod.get(method) ?? new Set();
  for (const table of tablesIn(sql)) known.add(table);
  if (known.size > 0) tablesByMethod.set(method, known);
}

/** The operations known to depend on none of these tables. One that has never used a table is not among them: it may read files. */
export const unaffectedBy = (written: readonly string[]): string[] =>
  [...tablesByMethod].filter(([, used]) => !written.some(table => used.has(table))).map(([method]) => method);

/** The tables that SQLite changes by itself, through foreign keys, when a row of this one is deleted. */
export function cascadesOf(table: string): Set<string> {
  if (!cascades.has(table)) cascades.set(table, collectCascades(table, new Set()));
  return cascades.get(table)!;
}

function collectCascades(table: string, found: Set<string>): Set<string> {
  for (const [child, { columns }] of Object.entries<{ columns: Columns }>(tables)) {
    const follows = Object.values(columns).some(({ target }) => target?.table === table && target.onDelete !== 'refuse');
    if (follows && !found.has(child)) collectCascades(child, found.add(child));
  }
  return found;
}
