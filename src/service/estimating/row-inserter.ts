import type { Id } from '../../contract/operation.ts';
import type { Columns } from '../../schema/columns.ts';
import { type TableName, tables } from '../../schema/tables.ts';
import { markWritten, statement } from '../core/database.ts';
import { columns } from '../core/writer.ts';

/**
 * Inserts rows of one table through one prepared statement, values by position: three times as fast as `upsert` for the thousands of
 * lines of an estimate. A missing field takes its column's default, an unknown one is dropped, and `links` override the row's own
 * fields.
 */
export function rowInserter(table: TableName): (row: object, links: object) => Id {
  const stored = columns(table);
  const declared = Object.entries(tables[table].columns as Columns).filter(([name]) => stored.has(name));
  // A timestamp that is null has not been stamped yet.
  const places = declared.map(([, { preset }]) => (typeof preset === 'object' ? `coalesce(?, ${preset.sql})` : '?'));
  const insert = statement(`insert into ${table} (${declared.map(([name]) => name).join(', ')}) values (${places.join(', ')})`);
  const fields = declared.map(([name, { type, preset }]) => ({
    name,
    isText: type === 'TEXT',
    preset: typeof preset === 'object' ? null : (preset ?? null),
  }));
  markWritten(table);

  return (row, links) => {
    const record: Record<string, unknown> = { ...row, ...links };
    const values = fields.map(({ name, isText, preset }) => {
      const value = record[name];
      if (value === undefined) return preset;
      if (typeof value === 'boolean') return Number(value);
      // The driver binds numbers as reals, which a text column would store as "12.0".
      return isText && typeof value === 'number' ? String(value) : value;
    });
    return Number(insert.run(values).lastInsertRowid);
  };
}

/** The new ids of inserted rows, under the keys by which their children name them: client id and former stored id. */
export class InsertedIds {
  private readonly ids = new Map<string | Id, Id>();

  add(row: { client_id?: string; id?: Id | null }, id: Id): void {
    if (row.client_id) this.ids.set(row.client_id, id);
    if (row.id) this.ids.set(row.id, id);
  }

  get(key: string | Id | null | undefined): Id | undefined {
    return key ? this.ids.get(key) : undefined;
  }

  /** A parent that was not inserted keeps its stored id, for the database to accept or refuse. */
  parent(clientId: string | null | undefined, storedId: Id | null | undefined): Id | null {
    return this.get(clientId || storedId) ?? storedId ?? null;
  }
}
