import type { TableName } from '../../schema/tables.ts';
import { value } from '../core/database.ts';

/** Not every system tells capitals from small letters in a path. */
const isPathIn = (table: TableName, path: string) => value(`select 1 from ${table} where file_path = ? collate nocase`, path) !== undefined;

export const isAttached = (path: string): boolean => isPathIn('project_attachments', path) || isPathIn('bid_attachments', path);

/** Whether a document or an attachment has this path, be it here or on another computer. */
export const isRecorded = (path: string): boolean => isPathIn('documents', path) || isAttached(path);

export const notOnThisComputer = (path: string): Error =>
  new Error(`"${path.split(/[\\/]/).at(-1)}" is not on this computer. It may be on the one where it was added.`);
