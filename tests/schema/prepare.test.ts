import { fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { build } from 'vite';
import { afterAll, expect, test, vi } from 'vitest';
import { type Columns, integer, type Table } from '../../src/schema/columns.ts';
import { prepareSchema } from '../../src/schema/prepare.ts';
import { createTable } from '../../src/schema/sql.ts';
import { tables } from '../../src/schema/tables.ts';

const root = join(import.meta.dirname, '../..');
const folder = mkdtempSync(join(tmpdir(), 'schema-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));
for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();

const declared = tables as Record<string, Table<Columns>>;

function open(path = ':memory:') {
  const database = new Database(path);
  database.pragma('foreign_keys = ON');
  return database;
}

/** The tables and columns that the first version made, one row in each. */
function firstVersion() {
  const database = open();
  database.pragma('foreign_keys = OFF');
  for (const line of readFileSync(join(import.meta.dirname, 'first-version.txt'), 'utf8')
    .trim()
    .split('\n')) {
    const [name, columns] = line.split(': ') as [string, string];
    const table = declared[name]!;
    database.exec(createTable(name, { ...table, columns: Object.fromEntries(columns.split(' ').map(c => [c, table.columns[c]!])) }));
    const filled = columns.split(' ').filter(column => table.columns[column]!.notNull || table.columns[column]!.isKey);
    if (filled.length > 0) database.exec(`insert into ${name} (${filled.join()}) values (${filled.map(() => 1).join()})`);
    else database.exec(`insert into ${name} default values`);
  }
  database.pragma('foreign_keys = ON');
  return database;
}

/** All that SQLite knows of the schema but its wording. */
function schemaOf(database: Database.Database) {
  const names = database.prepare(`select name from sqlite_master where type = 'table' order by name`).pluck().all() as string[];
  const indexes = database.prepare(`select name, tbl_name from sqlite_master where type = 'index' order by name`).all() as {
    name: string;
  }[];
  return {
    tables: names.map(name => [name, database.pragma(`table_xinfo(${name})`), database.pragma(`foreign_key_list(${name})`)]),
    indexes: indexes.map(index => [index, database.pragma(`index_xinfo(${index.name})`)]),
  };
}

const changesOf = (database: Database.Database) => [
  database.pragma('schema_version', { simple: true }),
  database.prepare('select total_changes()').pluck().get(),
];

test('a database of the first version ends with the schema of a new one, and the next start changes nothing', () => {
  const fresh = open();
  const old = firstVersion();
  for (const database of [fresh, old]) prepareSchema(database);
  expect(schemaOf(old)).toEqual(schemaOf(fresh));

  for (const database of [fresh, old]) {
    const before = changesOf(database);
    prepareSchema(database);
    expect(changesOf(database)).toEqual(before);
  }
});

test('a table that lacks a column which SQLite cannot add is made anew with all its rows', () => {
  const database = open();
  prepareSchema(database);
  const schema = schemaOf(database);
  database.exec(`
    insert into projects (name) values ('Mill');
    insert into estimates (project_id, name) values (1, 'first'), (1, 'second'), (1, 'third');
    insert into estimate_trades (estimate_id, name) values (2, 'Drywall');
    delete from estimates where id = 3;
    alter table estimates drop column created_at;
    alter table estimates add column sketch TEXT default 'kept';
    insert into roles (name, display_name, permissions) values ('guest', 'Guest', '[]');
    alter table roles drop column permissions`);
  prepareSchema(database);

  expect(database.prepare('select id, name, sketch, created_at is not null as dated from estimates').all()).toEqual([
    { id: 1, name: 'first', sketch: 'kept', dated: 1 },
    { id: 2, name: 'second', sketch: 'kept', dated: 1 },
  ]);
  expect(database.prepare(`select permissions from roles where name = 'guest'`).pluck().all()).toEqual(['']);
  expect(database.prepare('select estimate_id from estimate_trades').pluck().all()).toEqual([2]);
  expect(database.prepare(`insert into estimates (project_id, name) values (1, 'fourth')`).run().lastInsertRowid).toBe(4);
  expect(database.pragma('foreign_keys', { simple: true })).toBe(1);
  database.exec('alter table estimates drop column sketch');
  expect(schemaOf(database)).toEqual(schema);
});

test('a number column that became text keeps ids, numbers and indexes', () => {
  const database = open();
  prepareSchema(database);
  const schema = schemaOf(database);
  const { columns, ...table } = declared.deficiency_items!;
  database.exec(`
    drop table deficiency_items;
    ${createTable('deficiency_items', { ...table, columns: { ...columns, item_number: integer() } })};
    insert into deficiency_items (id, item_number) values (4, 7.0), (9, 'DEF-1'), (12, 2.1)`);
  prepareSchema(database);
  expect(database.prepare('select id, item_number from deficiency_items').raw().all()).toEqual([
    [4, '7'],
    [9, 'DEF-1'],
    [12, '2.1'],
  ]);
  expect(schemaOf(database)).toEqual(schema);
});

test('rows that violate a new unique index do not block startup', () => {
  const database = open();
  prepareSchema(database);
  database.exec(`
    drop index idx_certified_payroll_proj_week;
    insert into certified_payroll (project_id, week_ending) values (1, '2026-06-05'), (1, '2026-06-05')`);
  prepareSchema(database);
  expect(console.error).toHaveBeenCalledWith(expect.stringContaining('idx_certified_payroll_proj_week'));
  expect(database.prepare('select count(*) from certified_payroll').pluck().get()).toBe(2);
});

test('several computers may prepare the same file at the same moment', async () => {
  await build({
    configFile: false,
    logLevel: 'silent',
    build: {
      ssr: join(root, 'src/schema/prepare.ts'),
      outDir: folder,
      rolldownOptions: { output: { format: 'cjs', entryFileNames: 'prepare.cjs' } },
    },
  });
  const path = join(folder, 'company.db');
  writeFileSync(
    join(folder, 'start.cjs'),
    `const { prepareSchema } = require('./prepare.cjs');
     const database = new (require('better-sqlite3'))(${JSON.stringify(path)});
     process.once('message', () => { prepareSchema(database); process.disconnect(); });
     process.send('ready');`,
  );
  const starts = [1, 2, 3].map(() =>
    fork(join(folder, 'start.cjs'), { env: { ...process.env, NODE_PATH: join(root, 'node_modules') }, silent: true }),
  );
  const complaints: string[] = [];
  for (const start of starts) start.stderr!.on('data', text => complaints.push(String(text)));
  await Promise.all(starts.map(start => once(start, 'message')));
  for (const start of starts) start.send('go');
  await Promise.all(starts.map(start => once(start, 'close')));

  expect(complaints).toEqual([]);
  const [shared, fresh] = [open(path), open()];
  prepareSchema(fresh);
  expect(schemaOf(shared)).toEqual(schemaOf(fresh));
  const stored = 'select (select count(*) from roles) as roles, (select count(*) from schema_migrations) as migrations';
  expect(shared.prepare(stored).get()).toEqual({ roles: 6, migrations: 25 });
  shared.close();
});
