import type { estimating } from '../../contract/estimating.ts';
import type { Handlers, Id, Saved } from '../../contract/operation.ts';
import { inTransaction, rowById, rows, run } from '../core/database.ts';
import { recordFailure } from '../core/errors.ts';
import { insertRow, knownFields, upsert } from '../core/writer.ts';
import { deleteChildren, touchEstimate } from './tree.ts';

/** The fields of a bid whose every change is logged. */
const AUDITED_FIELDS = [
  'tax_override_pct',
  'total_amount',
  'status',
  'overhead_pct',
  'profit_pct',
  'contingency_pct',
  'sub_profit_pct',
  'bond_pct',
  'labour_burden_pct',
  'pst_handling',
  'allowance_handling_pct',
  'include_tax',
  'include_contingency',
] as const;

const LISTED = `e.id, e.project_id, e.name, e.estimate_number, e.version, e.revision_no, e.status, e.estimate_date, e.expiry_date,
  e.prepared_by, e.total_amount, e.updated_at, e.created_at`;
/** Timestamps are stored in two formats, which do not sort together as text. */
const LAST_WORKED_ON_FIRST = 'order by datetime(e.updated_at) desc, e.id desc';

const SNAPSHOT_FIELDS = [
  'project_id',
  'name',
  'version',
  'notes',
  'rows_json',
  'scope_equipment_json',
  'scope_totals_json',
  'overhead',
  'profit',
  'contingency',
  'total_amount',
] as const;

/** A logging failure does not fail the change. */
export function logEstimateChange(entry: Saved<'estimate_audit_log'>): void {
  try {
    insertRow('estimate_audit_log', entry);
  } catch (error) {
    recordFailure('estimate_audit_log', error);
  }
}

const asText = (value: unknown) => String((typeof value === 'boolean' ? Number(value) : value) ?? '');

type ChildTable = 'estimate_trades' | 'estimate_assemblies' | 'estimate_components' | 'estimate_oh_components';

const saveChild = (table: ChildTable) => (child: { id?: Id; estimate_id?: Id }) =>
  inTransaction(() => {
    const saved = upsert(table, { ...knownFields(table, child), id: child.id }, child.id);
    touchEstimate(child.estimate_id);
    return saved;
  });

const deleteChild =
  (table: ChildTable) =>
  ({ id, estimate_id }: { id: Id; estimate_id: Id }) =>
    inTransaction(() => {
      run(`delete from ${table} where id = ?`, id);
      touchEstimate(estimate_id);
      return { id };
    });

export const estimateRecords: Handlers<typeof estimating> = {
  listEstimates: project =>
    rows(
      `select ${LISTED}, status_date, overhead_pct, profit_pct, contingency_pct, oh_mode, include_tax, tax_override_pct, province
       from estimates e where project_id = ? ${LAST_WORKED_ON_FIRST}`,
      project,
    ),
  listAllEstimates: () =>
    rows(
      `select ${LISTED}, p.name as project_name, p.project_code
       from estimates e left join projects p on p.id = e.project_id ${LAST_WORKED_ON_FIRST}`,
    ),

  saveEstimate({ _changed_by, _change_reason, ...head }) {
    const isFirstRevision = !head.id && !head.revision_no;
    const before = head.id ? rowById('estimates', head.id) : undefined;
    const fields = knownFields('estimates', isFirstRevision ? { ...head, revision_no: 1, version: head.version || 'Rev 1' } : head);
    const { id } = upsert('estimates', { ...fields, id: head.id }, head.id);
    for (const field of AUDITED_FIELDS) {
      if (!before || !(field in head) || asText(before[field]) === asText(head[field])) continue;
      logEstimateChange({
        estimate_id: id,
        field,
        before_value: asText(before[field]),
        after_value: asText(head[field]),
        changed_by: _changed_by || 'system',
        reason: _change_reason || null,
      });
    }
    return { id };
  },
  saveEstimateTotal({ id, total }) {
    run("update estimates set total_amount = ?, updated_at = datetime('now') where id = ?", total, id);
    return { id };
  },
  /** The audit log outlives the estimate. */
  deleteEstimate: id =>
    inTransaction(() => {
      deleteChildren(id);
      run('delete from estimate_revisions where estimate_id = ?', id);
      run('delete from estimates where id = ?', id);
      return { id };
    }),
  getEstimateAuditLog: estimate =>
    rows(
      `select id, field, before_value, after_value, changed_by, changed_at, reason from estimate_audit_log
       where estimate_id = ? order by changed_at desc, id desc limit 200`,
      estimate,
    ),

  saveTrade: saveChild('estimate_trades'),
  deleteTrade: deleteChild('estimate_trades'),
  saveAssembly: saveChild('estimate_assemblies'),
  deleteAssembly: deleteChild('estimate_assemblies'),
  saveComponent: saveChild('estimate_components'),
  deleteComponent: deleteChild('estimate_components'),
  saveComponentsBatch(components) {
    const list = components ?? [];
    inTransaction(() => list.forEach(saveChild('estimate_components')));
    return { ok: true, count: list.length };
  },
  saveOhComponent: saveChild('estimate_oh_components'),
  deleteOhComponent: deleteChild('estimate_oh_components'),

  listEstimateRevisions: estimate =>
    rows(
      `select id, estimate_id, revision_no, label, total_amount, reason, created_at, created_by from estimate_revisions
       where estimate_id = ? order by revision_no desc`,
      estimate,
    ),
  getEstimateRevision: id => rowById('estimate_revisions', id),

  saveProjectEstimate(snapshot) {
    const missing = SNAPSHOT_FIELDS.find(field => snapshot[field] === undefined);
    if (missing) throw new Error(`${missing} required`);
    return insertRow('project_estimates', Object.fromEntries(SNAPSHOT_FIELDS.map(field => [field, snapshot[field]])));
  },
  getProjectEstimates: project =>
    rows(
      `select id, project_id, name, version, notes, scope_totals_json, overhead_pct as overhead, profit_pct as profit,
         contingency_pct as contingency, total_amount, created_at
       from estimates where project_id = ? order by datetime(created_at) desc, id desc`,
      project,
    ),
  getProjectEstimate: id => rowById('project_estimates', id),
};
