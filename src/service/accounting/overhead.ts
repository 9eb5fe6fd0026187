import type { accounting } from '../../contract/accounting.ts';
import type { Handlers } from '../../contract/operation.ts';
import { OWN_OVERHEAD } from '../../rules/cost/costs.ts';
import { todayIso } from '../../rules/values/dates.ts';
import { roundCents } from '../../rules/values/money.ts';
import type { Row } from '../../schema/tables.ts';
import { inTransaction, rowById, rows, run, value } from '../core/database.ts';
import { upsert } from '../core/writer.ts';
import { replacePostedCosts } from '../cost/posted-costs.ts';

type Allocation = Row<'overhead_allocations'>;

/** What an allocation charges to its project. */
function charge(allocation: Partial<Allocation>) {
  const amount = roundCents(allocation.allocation_amount);
  if (!allocation.project_id || amount <= 0) return undefined;
  const pool = value<string>('select name from overhead_pools where id = ?', allocation.pool_id) || 'Overhead';
  return {
    project_id: allocation.project_id,
    entry_date: todayIso(),
    scope: 'Overhead',
    description: `${pool} (${allocation.period ?? ''})`,
    vendor: OWN_OVERHEAD,
    category: 'other',
    amount,
    status: 'approved',
  };
}

export const overhead: Handlers<typeof accounting, 'saveOverheadAllocation' | 'deleteOverheadAllocation' | 'deleteOverheadPool'> = {
  saveOverheadAllocation: ({ auto_post, ...allocation }) =>
    inTransaction(() => {
      const stored = rowById('overhead_allocations', allocation.id);
      const cost_entry_id = replacePostedCosts([stored?.cost_entry_id], auto_post ? charge({ ...stored, ...allocation }) : undefined);
      return upsert('overhead_allocations', { ...allocation, cost_entry_id }, allocation.id);
    }),

  deleteOverheadAllocation: id =>
    inTransaction(() => {
      replacePostedCosts([value<number>('select cost_entry_id from overhead_allocations where id = ?', id)]);
      run('delete from overhead_allocations where id = ?', id);
      return { id };
    }),

  deleteOverheadPool: id =>
    inTransaction(() => {
      const allocations = rows<Allocation>('select * from overhead_allocations where pool_id = ?', id);
      replacePostedCosts(allocations.map(allocation => allocation.cost_entry_id));
      run('delete from overhead_allocations where pool_id = ?', id);
      run('delete from overhead_pools where id = ?', id);
      return { id };
    }),
};
