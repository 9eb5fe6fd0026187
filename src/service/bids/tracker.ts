import type { bids } from '../../contract/bids.ts';
import type { Handlers, Id } from '../../contract/operation.ts';
import { inTransaction, rowById } from '../core/database.ts';
import { knownFields, upsert } from '../core/writer.ts';
import { nextProjectCode } from '../projects/numbers.ts';

const WON = ['Won', 'won', 'Awarded', 'awarded'];

/** A won bid without a project gets one, once. */
function projectOf(id: Id): { project_id: Id | null; autoCreatedProject?: true } {
  const bid = rowById('bid_tracker', id);
  if (!bid || bid.project_id || !WON.includes(bid.status ?? '')) return { project_id: bid?.project_id ?? null };
  const now = new Date().toISOString();
  const project = upsert('projects', {
    project_code: nextProjectCode(),
    name: bid.project_name,
    client: bid.client || null,
    client_name: bid.client || null,
    address: bid.location || null,
    status: 'planning',
    health: 'on-track',
    progress: 0,
    contract_value: bid.estimated_value ?? 0,
    notes: `Auto-created from won bid #${id}${bid.notes ? `\n\nBid notes:\n${bid.notes}` : ''}`,
    is_demo: 0,
    created_at: now,
    updated_at: now,
  });
  upsert('bid_tracker', { id, project_id: project.id, awarded_date: now }, id);
  return { project_id: project.id, autoCreatedProject: true };
}

export const bidTracker: Handlers<typeof bids, 'saveBidTracker'> = {
  saveBidTracker: given =>
    inTransaction(() => {
      const now = new Date().toISOString();
      const fields = { ...knownFields('bid_tracker', given), updated_at: now };
      const { id } = given.id
        ? upsert('bid_tracker', { ...fields, id: given.id }, given.id)
        : upsert('bid_tracker', { project_type: 'General', addenda_count: 0, ...fields, created_at: now });
      return { id, ...projectOf(id) };
    }),
};
