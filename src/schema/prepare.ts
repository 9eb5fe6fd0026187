import Database from 'better-sqlite3';
import type { Columns, Table } from './columns.ts';
import { reportOrphans } from './repairs/orphans.ts';
import { repairData } from './repairs.ts';
import { addColumn, createIndex, createTable, indexesOf, isAddable, rebuildTable } from './sql.ts';
import { tables as declaredTables } from './tables.ts';

/** Brings a database of any age to the declared schema, then repairs what older versions stored. */
export function prepareSchema(database: Database.Database): void {
  completeSchema(database);
  repairData(database);
  reportOrphans(database);
}

/** Writes nothing if the schema is already complete. */
function completeSchema(database: Database.Database): void {
  if (additions(database).length === 0) return;
  // With foreign keys on, dropping a table to rebuild it would cascade to its child rows.
  const enforced = database.pragma('foreign_keys', { simple: true });
  database.pragma('foreign_keys = OFF');
  try {
    database
      .transaction(() => {
        // Looked up again under the write lock: another computer may be preparing the same file.
        for (const addition of additions(database)) add(database, addition);
      })
      .immediate();
  } finally {
    database.pragma(`foreign_keys = ${enforced}`);
  }
}

/** The statements that bring the database to the declared schema. */
function additions(database: Database.Database): Addition[] {
  const { tables, indexes } = storedSchema(database);
  const found: Addition[] = [];
  for (const [name, table] of Object.entries<Table<Columns>>(declaredTables)) {
    const stored = tables.get(name);
    const missing = stored ? Object.keys(table.columns).filter(column => !stored.has(column)) : [];
    const isRebuilt =
      missing.some(column => !isAddable(table.columns[column]!)) ||
      // A column that became text: as a number column it would go on storing "2.10" as 2.1.
      Object.entries(table.columns).some(([column, { type }]) => type === 'TEXT' && stored?.get(column) === 'INTEGER');
    if (!stored) found.push({ sql: createTable(name, table) });
    else if (isRebuilt) found.push({ sql: rebuildTable(name, table, stored) });
    else for (const column of missing) found.push({ sql: addColumn(name, table, column) });

    for (const index of indexesOf(name, table)) {
      if (isRebuilt || !indexes.has(index.name)) found.push({ sql: createIndex(index), mayMeetDuplicates: index.unique });
    }
  }
  return found;
}

interface Addition {
  sql: string;
  mayMeetDuplicates?: boolean;
}

function add(database: Database.Database, addition: Addition): void {
  try {
    database.exec(addition.sql);
  } catch (error) {
    // Existing duplicates must not block startup; the index is retried at every start.
    const isDuplicate = error instanceof Database.SqliteError && error.code === 'SQLITE_CONSTRAINT_UNIQUE';
    if (!addition.mayMeetDuplicates || !isDuplicate) throw error;
    console.error(`[migrate] ${addition.sql} FAILED: ${error.message}`);
  }
}

/** The tables with the types of their columns, and the names of the indexes. */
function storedSchema(database: Database.Database) {
  const columns = database
    .prepare(`select t.name, c.name, c.type from sqlite_master t, pragma_table_info(t.name) c where t.type = 'table'`)
    .raw()
    .all() as [table: string, column: string, type: string][];
  const tables = new Map<string, Map<string, string>>();
  for (const [table, column, type] of columns) {
    if (!tables.has(table)) tables.set(table, new Map());
    tables.get(table)!.set(column, type);
  }
  const indexes = new Set(database.prepare(`select name from sqlite_master where type = 'index'`).pluck().all());
  return { tables, indexes };
}
