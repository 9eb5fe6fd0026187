import type { Bid, BidDeleted, bids } from '../../contract/bids.ts';
import type { Handlers, Id, Saved } from '../../contract/operation.ts';
import type { wiring } from '../../contract/wiring.ts';
import { defaultRegion, regionPreset } from '../../rules/projects/regions.ts';
import { todayIso } from '../../rules/values/dates.ts';
import { num } from '../../rules/values/values.ts';
import type { Row, TableName } from '../../schema/tables.ts';
import { existing, inTransaction, rowById, rows, run } from '../core/database.ts';
import { errorText } from '../core/errors.ts';
import { columns, insertRow, knownFields, updateRow, upsert } from '../core/writer.ts';
import { deleteAttachedFile } from '../files/attachments.ts';
import { deleteProject } from '../projects/delete.ts';
import { nextProjectCode } from '../projects/numbers.ts';
import { readSettings } from '../settings/store.ts';

const WON = ['Won', 'won', 'Awarded', 'awarded'];

/** Tables whose rows are deleted with their bid. */
const BID_PARTS: TableName[] = [
  'bid_packages',
  'bid_attachments',
  'bid_comparisons',
  'bid_leveling',
  'bidding_documents',
  'sub_portal_invites',
  'sub_submissions',
];

export const existingBid = (id: Id): Bid => existing('bid_tracker', id, `bid ${id} not found`);

/** Makes the project of a bid, under the taxes and holdback of the company's own province. */
function createProject(bid: Bid, fields: Saved<'projects'>): Id {
  const settings = readSettings();
  const province = defaultRegion(settings);
  const now = new Date().toISOString();
  return upsert('projects', {
    project_code: nextProjectCode(),
    name: bid.project_name || 'Project from bid',
    client: bid.client || null,
    client_name: bid.client || null,
    trade_type: bid.project_type || '',
    contract_value: num(bid.estimated_value),
    province,
    ...regionPreset(province, settings['market']),
    created_at: now,
    updated_at: now,
    ...fields,
  }).id;
}

/** A won bid without a project gets one, once. */
function projectOf(bid: Bid): { project_id: Id | null; autoCreatedProject?: true } {
  if (bid.project_id || !WON.includes(bid.status ?? '')) return { project_id: bid.project_id };
  const project_id = createProject(bid, {
    address: bid.location || null,
    status: 'planning',
    notes: `Auto-created from won bid #${bid.id}${bid.notes ? `\n\nBid notes:\n${bid.notes}` : ''}`,
  });
  updateRow('bid_tracker', bid.id, { project_id, awarded_date: new Date().toISOString() });
  return { project_id, autoCreatedProject: true };
}

/** The bid stays deleted even if deleting its project fails. */
function deleteLinked(project: Id): Pick<BidDeleted, 'projectDeleted' | 'projectDeleteError'> {
  try {
    deleteProject(project);
    return { projectDeleted: true };
  } catch (error) {
    return { projectDeleted: false, projectDeleteError: errorText(error) };
  }
}

const records: Handlers<typeof bids> = {
  saveBidTracker: record =>
    inTransaction(() => {
      const now = new Date().toISOString();
      const fields = { ...knownFields('bid_tracker', record), updated_at: now };
      const stored = record.id ? existingBid(record.id) : undefined;
      // A form that was loaded before the project was made must not cut the link, or the next save would make a second one.
      const link = stored?.project_id && !record.project_id && { project_id: stored.project_id, awarded_date: stored.awarded_date };
      const { id } = stored
        ? upsert('bid_tracker', { ...fields, ...link, id: stored.id }, stored.id)
        : upsert('bid_tracker', { project_type: 'General', estimated_value: null, ...fields, created_at: now });
      return { id, ...projectOf(existingBid(id)) };
    }),

  deleteBidTracker(target) {
    const { id, deleteLinkedProject } = target && typeof target === 'object' ? target : { id: target, deleteLinkedProject: false };
    if (!id) return { id: null, deleted: 0 };
    const bid = rowById('bid_tracker', id);
    if (!bid) return { id, deleted: 0, missing: true };

    const files = rows<Row<'bid_attachments'>>(
      'select file_path, file_size, uploaded_at from bid_attachments where bid_tracker_id = ?',
      id,
    );
    const skippedTables = BID_PARTS.filter(table => columns(table).size === 0);
    inTransaction(() => {
      for (const table of BID_PARTS) if (!skippedTables.includes(table)) run(`delete from ${table} where bid_tracker_id = ?`, id);
      run('delete from bid_tracker where id = ?', id);
    });
    for (const file of files) deleteAttachedFile('bid', id, file);
    const project = deleteLinkedProject && bid.project_id ? deleteLinked(bid.project_id) : { projectDeleted: false };
    return { id, deleted: 1, linkedProjectId: bid.project_id, ...project, skippedTables };
  },

  saveBiddingDocument(document) {
    const now = new Date().toISOString();
    const fields = { ...knownFields('bidding_documents', document), updated_at: now };
    if (!document.id) return insertRow('bidding_documents', { ...fields, created_at: now });
    return updateRow('bidding_documents', existing('bidding_documents', document.id, 'That document no longer exists').id, fields);
  },
};

const promotion: Handlers<typeof wiring> = {
  bidToProject: id =>
    inTransaction(() => {
      const bid = existingBid(id);
      if (bid.project_id) throw new Error(`bid already linked to project ${bid.project_id}`);
      const project_id = createProject(bid, {
        client: bid.client ?? '',
        client_name: bid.client ?? '',
        location: bid.location ?? '',
        status: 'Active',
        start_date: todayIso(),
        notes: `Promoted from bid #${id}`,
      });
      updateRow('bid_tracker', id, { project_id, status: 'Awarded' });
      return { project_id, bid_id: id, contract_value: num(bid.estimated_value) };
    }),
};

export const bidTracker = { ...records, wiring: promotion };
