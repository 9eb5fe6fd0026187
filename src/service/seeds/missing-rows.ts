import type { TableName } from '../../schema/tables.ts';
import { inTransaction, rows } from '../core/database.ts';
import { insertRow } from '../core/writer.ts';

/** Adds the starter rows whose name or code is not there yet, among the rows of the project where one is given. Rows that are there stay as they are. */
export function addMissingRows<Starter extends object>(
  table: TableName,
  key: keyof Starter & string,
  starters: Starter[],
  project?: number,
): { added: number } {
  const owner = project === undefined ? {} : { project_id: project };
  return inTransaction(() => {
    const existing = rows<{ name: unknown }>(
      `select ${key} as name from ${table} ${project === undefined ? '' : 'where project_id = @project_id'}`,
      owner,
    );
    const names = new Set(existing.map(({ name }) => name));
    const missing = starters.filter(starter => !names.has(starter[key]));
    for (const starter of missing) insertRow(table, { ...owner, ...starter });
    return { added: missing.length };
  });
}
