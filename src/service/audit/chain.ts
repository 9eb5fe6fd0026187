import { createHash } from 'node:crypto';
import type { AuditRecord } from '../../contract/audit.ts';
import { caller, callerName } from '../core/caller.ts';
import { inTransaction, run, value } from '../core/database.ts';

/** The "previous hash" of the first row. */
export const CHAIN_START = '0';

export interface ChainedFields {
  action: string | null;
  table_name: string | null;
  record_id: number | string | null;
  new_value: string | null;
  timestamp: string;
}

export function chainHash(previous: string, row: ChainedFields): string {
  const items = [previous, row.action, row.table_name, row.record_id, row.new_value, row.timestamp];
  return createHash('sha256')
    .update(items.map(item => item ?? '').join('|'))
    .digest('hex');
}

/** The value as the column will store it, which is what verification hashes later. */
function storedText(value: unknown): string | null {
  if (value === undefined || value === null) return null;
  if (typeof value === 'object') throw new Error('An audit record keeps texts, not lists or records');
  return typeof value === 'boolean' ? String(Number(value)) : String(value);
}
function storedId(value: unknown): number | string | null {
  const text = storedText(value);
  return text !== null && text.trim() !== '' && Number.isSafeInteger(Number(text)) ? Number(text) : text;
}

/** The only writer of the audit log. The transaction stops another computer from appending between reading the last hash and the insert. */
export function appendAudit(record: AuditRecord): void {
  const row = {
    project_id: record.project_id ?? null,
    module: storedText(record.module),
    action: storedText(record.action) ?? '',
    table_name: storedText(record.entity),
    record_id: storedId(record.entity_id),
    field_name: storedText(record.field_name),
    old_value: storedText(record.old_value),
    new_value: storedText(record.changes),
    // User and time never come from the record: a window could forge them.
    user_name: caller().user ? callerName() : 'User',
    timestamp: new Date().toISOString(),
  };
  inTransaction(() => {
    const previous = value<string | null>('select chain_hash from audit_log order by id desc limit 1') || CHAIN_START;
    run(
      `insert into audit_log (project_id, module, action, table_name, record_id, field_name, old_value, new_value, user_name, timestamp, chain_hash)
       values (@project_id, @module, @action, @table_name, @record_id, @field_name, @old_value, @new_value, @user_name, @timestamp, @chain_hash)`,
      { ...row, chain_hash: chainHash(previous, row) },
    );
  });
}
