import type { Row } from '../schema/tables.ts';
import { type Id, read } from './operation.ts';

export interface AuditRecord {
  action?: string;
  entity?: string;
  entity_id?: Id | string | null;
  changes?: unknown;
  project_id?: Id | null;
  module?: string;
  field_name?: string;
  old_value?: unknown;
}

export const audit = {
  /** Needs only the read right, so that actions of read-only users are logged too. */
  logAudit: read<(record: AuditRecord) => { ok: true }>(),
  verifyAuditChain: read<() => { ok: boolean; errors: { id: Id; expected: string; actual: string }[]; rowsChecked: number }>(),
  getAuditLog: read<(project: Id, options?: { limit?: number }) => Row<'audit_log'>[]>(),
  getAuditLogAll: read<(options?: { limit?: number }) => Row<'audit_log'>[]>(),

  // No screen calls these.
  getAuditLogAdvanced:
    read<(filter?: { projectId?: Id; userFilter?: string; fromDate?: string; toDate?: string; limit?: number }) => Row<'audit_log'>[]>(),
};
