import type { Column, Columns, Preset, Table } from './columns.ts';

export const quoted = (name: string) => `"${name}"`;
const list = (names: readonly string[]) => names.map(quoted).join(', ');

function presetSql(preset: Preset): string {
  if (typeof preset === 'object') return `(${preset.sql})`;
  return typeof preset === 'number' ? String(preset) : `'${preset.replaceAll("'", "''")}'`;
}

const ON_DELETE = { cascade: ' on delete cascade', 'set null': ' on delete set null', refuse: '' };

export function columnSql(name: string, column: Column<unknown>, noCase = false): string {
  let sql = `${quoted(name)} ${column.type}`;
  if (column.isKey) sql += ' primary key';
  if (column.notNull) sql += ' not null';
  if (column.isUnique) sql += ' unique';
  if (noCase) sql += ' collate nocase';
  if (column.preset !== undefined) sql += ` default ${presetSql(column.preset)}`;
  if (column.target) sql += ` references ${quoted(column.target.table)}(id)${ON_DELETE[column.target.onDelete]}`;
  return sql;
}

export function createTable(name: string, { columns, numbered, rules }: Table<Columns>): string {
  const parts = Object.entries(columns).map(([column, declared]) => columnSql(column, declared, rules.noCase?.includes(column)));
  if (numbered) parts.unshift(`"id" INTEGER primary key${rules.reusesIds ? '' : ' autoincrement'}`);
  if (rules.unique) parts.push(`unique (${list(rules.unique)})`);
  for (const check of rules.checks ?? []) parts.push(`check (${check})`);
  return `create table ${quoted(name)} (\n  ${parts.join(',\n  ')}\n)`;
}

export interface Index {
  name: string;
  sql: string;
}

export function indexesOf(name: string, { rules }: Table<Columns>): Index[] {
  const indexes = (rules.indexes ?? []).map(({ name: index, on, unique }) => ({
    name: index,
    sql: `create ${unique ? 'unique ' : ''}index ${quoted(index)} on ${quoted(name)} (${on})`,
  }));
  if (rules.byProject) {
    const index = `idx_${name}_project`;
    indexes.push({ name: index, sql: `create index ${quoted(index)} on ${quoted(name)} (project_id)` });
  }
  return indexes;
}
