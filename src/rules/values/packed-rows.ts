/** Packs rows as one header and arrays of values: faster to read from the database, and smaller to send to a window. */
interface PackedRows {
  fields: string[];
  values: unknown[][];
}

export function unpackRows<Record = unknown>({ fields, values }: PackedRows): Record[] {
  // Copying a template object is many times faster than adding fields one by one.
  const blank = Object.fromEntries(fields.map(field => [field, null as unknown]));
  return values.map(these => {
    const record = { ...blank };
    for (let index = 0; index < fields.length; index++) record[fields[index]!] = these[index];
    return record as Record;
  });
}

/** Packs a list, unless an item is not a plain record or has different fields from the first. */
export function packRows(records: unknown[]): PackedRows | undefined {
  const fields = Object.keys(records[0] ?? {});
  const values: unknown[][] = [];
  for (const record of records) {
    if ((record as object | null | undefined)?.constructor !== Object) return undefined;
    const names = Object.keys(record as object);
    const these = Object.values(record as object);
    if (names.length !== fields.length || names.some((name, index) => name !== fields[index]) || these.includes(undefined))
      return undefined;
    values.push(these);
  }
  return { fields, values };
}

/** Records as one list of values for each field. A field that is the same in all of them has a list of one. */
interface PackedColumns {
  count: number;
  columns: Record<string, unknown[]>;
}

function unpackColumns({ count, columns }: PackedColumns): Record<string, unknown>[] {
  const first = Object.fromEntries(Object.entries(columns).map(([field, values]) => [field, values[0]]));
  const fields = Object.keys(columns).filter(field => columns[field]!.length > 1);
  const lists = fields.map(field => columns[field]!);
  return Array.from({ length: count }, (_, row) => {
    const record = { ...first };
    for (let index = 0; index < fields.length; index++) record[fields[index]!] = lists[index]![row];
    return record;
  });
}

/** The records of a list in either packed form; any other value as it is. */
export function unpacked(value: unknown): unknown {
  const { $table, $columns } = (value ?? {}) as { $table?: PackedRows; $columns?: PackedColumns };
  if ($columns) return unpackColumns($columns);
  return $table ? unpackRows($table) : value;
}

export const isPlainRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype;

/** A record with `convert` applied to its members; the record itself when that changes none. */
export function mapMembers(record: Record<string, unknown>, convert: (member: unknown) => unknown): Record<string, unknown> {
  let result = record;
  for (const [name, member] of Object.entries(record)) {
    const converted = convert(member);
    if (!Object.is(converted, member)) result = { ...result, [name]: converted };
  }
  return result;
}

/** A window sends a long list as `{ $slices }`, each slice packed or plain. This reassembles such lists in an argument. */
export function joinSlices(value: unknown): unknown {
  if (!isPlainRecord(value)) return value;
  if (!Array.isArray(value.$slices)) return mapMembers(value, joinSlices);
  return (value.$slices as (PackedRows | unknown[])[]).flatMap(slice => (Array.isArray(slice) ? slice : unpackRows(slice)));
}
