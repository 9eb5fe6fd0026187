import { EncodedAnswer } from '../../contract/operation.ts';
import type { Row, TableName } from '../../schema/tables.ts';
import { row, type Values } from './database.ts';
import { columns } from './writer.ts';

/** Shortens the JSON text of a list of `count` equal values to a list of one. */
function withoutRepeats(list: string, count: number): string {
  const first = list.slice(1, (list.length - 1) / count);
  return count > 1 && list === `[${`${first},`.repeat(count - 1)}${first}]` ? `[${first}]` : list;
}

/**
 * Whole rows of a table as an operation's answer, for lists of thousands that the handler passes on unchanged. SQLite writes the
 * JSON itself, which is much faster than building and encoding objects. The window gets `PackedColumns` and makes rows of them.
 */
export function encodedRows<T extends TableName>(table: T, clauses: string, ...values: Values): EncodedAnswer<Row<T>[]> {
  const fields = [...columns(table)];
  const lists = fields.map(field => `json_group_array(${field}) as ${field}`).join(', ');
  const found = row(`select count(*) as "$count", ${lists} from (select * from ${table} ${clauses})`, ...values)!;
  const count = found.$count as number;
  const members = fields.map(field => `"${field}":${withoutRepeats(found[field] as string, count)}`);
  return new EncodedAnswer(count === 0 ? '[]' : `{"$columns":{"count":${count},"columns":{${members.join(',')}}}}`);
}
