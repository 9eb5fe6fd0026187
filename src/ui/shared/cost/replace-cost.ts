import type { Id, Saved } from '../../../contract/operation.ts';
import { api } from '../../api.ts';
import type { Outcome } from '../../kit/data/outcome.ts';
import { act } from '../../kit/dialogs/act.tsx';

/**
 * Posts an approved cost in place of the earlier ones. The first of them takes the new values, so that the project's cost
 * is never short of it; when closed books refuse a change, nothing is posted.
 */
export async function replaceCost(earlierIds: readonly Id[], entry: Saved<'cost_entries'>): Promise<Outcome<{ id: Id }>> {
  const failed = { failed: 'Could not post the cost' };
  const [first, ...others] = earlierIds;
  for (const id of others) {
    const removed = await act(() => api.deleteCostEntry(id), failed);
    if (!removed.ok) return removed;
  }
  return first === undefined ? act(() => api.addCostEntry(entry), failed) : act(() => api.updateCostEntry(first, entry), failed);
}
