import type Database from 'better-sqlite3';
import type { Columns, Table } from './columns.ts';
import { columnSql, createTable, indexesOf, quoted } from './sql.ts';
import { tables } from './tables.ts';

const declared = Object.entries(tables) as [string, Table<Columns>][];

/** Brings a database of any age to the declared schema. One that is up to date is only read. */
export function prepareSchema(database: Database.Database): void {
  database.transaction(() => completeSchema(database)).immediate();
}

function completeSchema(database: Database.Database): void {
  const columns = new Map<string, Set<string>>();
  const present = database
    .prepare("select t.name as name, c.name as col from sqlite_master t, pragma_table_info(t.name) c where t.type = 'table'")
    .raw()
    .all() as [string, string][];
  for (const [table, column] of present) {
    const known = columns.get(table);
    if (known) known.add(column);
    else columns.set(table, new Set([column]));
  }
  const indexes = new Set(database.prepare("select name from sqlite_master where type = 'index'").pluck().all());

  for (const [name, table] of declared) {
    const known = columns.get(name);
    if (!known) database.exec(createTable(name, table));
    else {
      for (const [column, declaration] of Object.entries(table.columns)) {
        if (!known.has(column)) database.exec(`alter table ${quoted(name)} add column ${columnSql(column, declaration)}`);
      }
    }
    for (const index of indexesOf(name, table)) if (!indexes.has(index.name)) database.exec(index.sql);
  }
}
