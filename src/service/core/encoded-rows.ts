import { EncodedAnswer } from '../../contract/operation.ts';
import type { Row, TableName } from '../../schema/tables.ts';
import { rows, type Values } from './database.ts';
import { columns } from './writer.ts';

/**
 * Whole rows of a table as an operation's answer. SQLite writes the JSON of the packed list itself, which takes a third of the
 * time of building the rows as objects and encoding them. For lists of thousands that the handler passes on unchanged.
 */
export function encodedRows<T extends TableName>(table: T, clauses: string, ...values: Values): EncodedAnswer<Row<T>[]> {
  const fields = [...columns(table)];
  const found = rows<{ json: string }>(`select json_array(${fields.join(', ')}) as json from ${table} ${clauses}`, ...values);
  return new EncodedAnswer(`{"$table":{"fields":${JSON.stringify(fields)},"values":[${found.map(row => row.json).join(',')}]}}`);
}
