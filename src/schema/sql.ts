import type { Column, Columns, Preset, Table } from './columns.ts';

const quoted = (name: string) => `"${name}"`;
const listed = (names: readonly string[]) => names.map(quoted).join(', ');

function presetSql(preset: Preset): string {
  if (typeof preset === 'object') return `(${preset.sql})`;
  return typeof preset === 'number' ? String(preset) : `'${preset.replaceAll("'", "''")}'`;
}

const ON_DELETE = { cascade: ' on delete cascade', 'set null': ' on delete set null', refuse: '' };

function columnSql(name: string, { columns, rules }: Table<Columns>): string {
  const column = columns[name]!;
  let sql = `${quoted(name)} ${column.type}`;
  if (column.isKey) sql += ' primary key';
  if (column.notNull) sql += ' not null';
  if (column.isUnique) sql += ' unique';
  if (rules.noCase?.includes(name)) sql += ' collate nocase';
  if (column.preset !== undefined) sql += ` default ${presetSql(column.preset)}`;
  if (column.target) sql += ` references ${quoted(column.target.table)}(id)${ON_DELETE[column.target.onDelete]}`;
  return sql;
}

export function createTable(name: string, table: Table<Columns>): string {
  const { columns, numbered, rules } = table;
  const lines = Object.keys(columns).map(column => columnSql(column, table));
  if (numbered) lines.unshift(`"id" INTEGER primary key${rules.reusesIds ? '' : ' autoincrement'}`);
  if (rules.unique) lines.push(`unique (${listed(rules.unique)})`);
  for (const check of rules.checks ?? []) lines.push(`check (${check})`);
  return `create table ${quoted(name)} (\n  ${lines.join(',\n  ')}\n)`;
}

export const addColumn = (name: string, table: Table<Columns>, column: string) =>
  `alter table ${quoted(name)} add column ${columnSql(column, table)}`;

/** Whether SQLite adds the column to a table that holds rows. */
export const isAddable = ({ isKey, isUnique, notNull, preset }: Column<unknown>) =>
  !isKey && !isUnique && typeof preset !== 'object' && (!notNull || preset !== undefined);

export interface StoredColumn {
  name: string;
  type: string;
}

/** Makes the table anew as it is declared and moves its rows over, with the columns that only the old one had. Its indexes are lost. */
export function rebuildTable(name: string, table: Table<Columns>, stored: StoredColumn[]): string {
  const next = `${name}_next`;
  const isStored = (column: string) => stored.some(old => old.name === column);
  const extra = stored.filter(old => old.name !== 'id' && !(old.name in table.columns));
  const filled = Object.entries(table.columns).filter(
    ([column, { notNull, preset }]) => !isStored(column) && notNull && preset === undefined,
  );
  const kept = listed(stored.map(old => old.name));
  return [
    createTable(next, table),
    ...extra.map(old => `alter table ${quoted(next)} add column ${quoted(old.name)} ${old.type}`),
    `insert into ${quoted(next)} (${[kept, ...filled.map(([column]) => quoted(column))].join(', ')})
     select ${[kept, ...filled.map(([, { type }]) => (type === 'TEXT' ? "''" : '0'))].join(', ')} from ${quoted(name)}`,
    // The numbers of deleted rows are not given again.
    `delete from sqlite_sequence where name = '${next}' and exists (select 1 from sqlite_sequence where name = '${name}')`,
    `update sqlite_sequence set name = '${next}' where name = '${name}'`,
    `drop table ${quoted(name)}`,
    `alter table ${quoted(next)} rename to ${quoted(name)}`,
  ].join(';\n');
}

export interface Index {
  name: string;
  table: string;
  on: string;
  unique?: boolean;
}

export function indexesOf(table: string, { rules }: Table<Columns>): Index[] {
  const indexes: Index[] = (rules.indexes ?? []).map(index => ({ ...index, table }));
  if (rules.byProject) indexes.push({ name: `idx_${table}_project`, table, on: 'project_id' });
  return indexes;
}

export const createIndex = ({ name, table, on, unique }: Index) =>
  `create ${unique ? 'unique ' : ''}index ${quoted(name)} on ${quoted(table)} (${on})`;
