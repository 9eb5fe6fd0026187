/*
 * Turns table declarations into SQLite statements and returns them as text, without running
 * anything. New tables, added columns and rebuilt tables all take their column definitions from
 * columnSql, so a column reads the same whichever way it came about. Indexes are built separately,
 * and have to be created again after a rebuild.
 */
import type { Column, Columns, Preset, Table } from './columns.ts';

const quoted = (name: string) => `"${name}"`;
const listed = (names: readonly string[]) => names.map(quoted).join(', ');

/**
 * SQLite accepts an expression as a default only in parentheses. In text, single quotes are
 * doubled, so that O'Brien becomes 'O''Brien'.
 */
function presetSql(preset: Preset): string {
  if (typeof preset === 'object') return `(${preset.sql})`;
  return typeof preset === 'number' ? String(preset) : `'${preset.replaceAll("'", "''")}'`;
}

/**
 * Without a clause SQLite takes no action on the children, and with foreign keys enforced it then
 * rejects deleting a parent that still has some.
 */
const ON_DELETE = { cascade: ' on delete cascade', 'set null': ' on delete set null', refuse: '' };

function columnSql(name: string, { columns, rules }: Table<Columns>): string {
  const column = columns[name]!;
  let sql = `${quoted(name)} ${column.type}`;
  if (column.isKey) sql += ' primary key';
  if (column.notNull) sql += ' not null';
  if (column.isUnique) sql += ' unique';
  // The collation also governs the column's unique constraint, so "Ann" and "ann" collide.
  if (rules.noCase?.includes(name)) sql += ' collate nocase';
  if (column.preset !== undefined) sql += ` default ${presetSql(column.preset)}`;
  if (column.target) sql += ` references ${quoted(column.target.table)}(id)${ON_DELETE[column.target.onDelete]}`;
  return sql;
}

export function createTable(name: string, table: Table<Columns>): string {
  const { columns, numbered, rules } = table;
  const lines = Object.keys(columns).map(column => columnSql(column, table));
  // Without autoincrement SQLite can give the highest id out again once its row is deleted.
  if (numbered) lines.unshift(`"id" INTEGER primary key${rules.reusesIds ? '' : ' autoincrement'}`);
  if (rules.unique) lines.push(`unique (${listed(rules.unique)})`);
  for (const check of rules.checks ?? []) lines.push(`check (${check})`);
  return `create table ${quoted(name)} (\n  ${lines.join(',\n  ')}\n)`;
}

export const addColumn = (name: string, table: Table<Columns>, column: string) =>
  `alter table ${quoted(name)} add column ${columnSql(column, table)}`;

/** Whether ALTER TABLE can add the column to a non-empty table. */
export const isAddable = ({ isKey, isUnique, notNull, preset }: Column<unknown>) =>
  !isKey && !isUnique && typeof preset !== 'object' && (!notNull || preset !== undefined);

/** Recreates the table as declared and copies its rows, keeping columns that only the old table had. Its indexes are dropped. */
export function rebuildTable(name: string, table: Table<Columns>, storedTypes: Map<string, string>): string {
  const next = `${name}_next`;
  // These come back with their type alone, without their old defaults or constraints. The id is
  // left out because createTable declares it.
  const extra = [...storedTypes].filter(([column]) => column !== 'id' && !(column in table.columns));
  // Maps each column to the expression that fills it. Both lists of the insert come from this one
  // map, so their order matches.
  const values = new Map([...storedTypes.keys()].map(column => [column, quoted(column)]));
  for (const [column, { notNull, type, preset }] of Object.entries(table.columns)) {
    // A nullable column that the old table lacked stays out of the insert and gets its default.
    if (!notNull) continue;
    const filler = preset !== undefined ? presetSql(preset) : type === 'TEXT' ? "''" : '0';
    values.set(column, storedTypes.has(column) ? `ifnull(${quoted(column)}, ${filler})` : filler);
  }
  // The order matters: rows are copied before the old table goes, and its counter is renamed first
  // because dropping a table also removes its counter. With foreign keys enforced, the drop would
  // first delete the old rows and set off the delete actions of child tables.
  return [
    createTable(next, table),
    ...extra.map(([column, type]) => `alter table ${quoted(next)} add column ${quoted(column)} ${type}`),
    `insert into ${quoted(next)} (${listed([...values.keys()])}) select ${[...values.values()].join(', ')} from ${quoted(name)}`,
    // Carry over the auto-increment counter, so that deleted ids are not reused.
    `delete from sqlite_sequence where name = '${next}' and exists (select 1 from sqlite_sequence where name = '${name}')`,
    `update sqlite_sequence set name = '${next}' where name = '${name}'`,
    `drop table ${quoted(name)}`,
    `alter table ${quoted(next)} rename to ${quoted(name)}`,
  ].join(';\n');
}

interface Index {
  name: string;
  table: string;
  on: string;
  unique?: boolean;
  where?: string;
}

export function indexesOf(table: string, { rules }: Table<Columns>): Index[] {
  const indexes: Index[] = (rules.indexes ?? []).map(index => ({ ...index, table }));
  if (rules.byProject) indexes.push({ name: `idx_${table}_project`, table, on: 'project_id' });
  return indexes;
}

/**
 * The column list is inserted unquoted, since it can name several columns and a direction, as in
 * "project_id, timestamp desc".
 */
export const createIndex = ({ name, table, on, unique, where }: Index) =>
  `create ${unique ? 'unique ' : ''}index ${quoted(name)} on ${quoted(table)} (${on})${where ? ` where ${where}` : ''}`;
