import type { changes } from '../../contract/changes.ts';
import type { documents } from '../../contract/documents.ts';
import type { Handlers, Id } from '../../contract/operation.ts';
import type { wiring } from '../../contract/wiring.ts';
import { coValue } from '../../rules/changes/change-orders.ts';
import { todayIso } from '../../rules/values/dates.ts';
import { roundCents } from '../../rules/values/money.ts';
import { changeOrderNumbers, nextInSeries } from '../../rules/values/numbering.ts';
import { isApprovedCo } from '../../rules/values/statuses.ts';
import { num } from '../../rules/values/values.ts';
import { existing, inTransaction, rowById, rows, run } from '../core/database.ts';
import { updateRow, upsert } from '../core/writer.ts';
import { withDivision } from '../cost/divisions.ts';
import { existingProject } from '../projects/existing.ts';
import { movePostings, postApproval, reversePostings } from './postings.ts';

const LARGEST_LIST = 20_000;
const LONGEST_DESCRIPTION = 500;

function nextNumber(project: Id): string {
  const taken = rows<{ co_number: string }>('select co_number from change_orders where project_id = ?', project);
  return nextInSeries(
    taken.map(changeOrder => changeOrder.co_number),
    changeOrderNumbers,
  );
}

const records: Handlers<typeof changes> = {
  getAllChangeOrders: () =>
    rows(
      `select c.*, p.name as project_name from change_orders c left join projects p on p.id = c.project_id order by c.id desc limit ${LARGEST_LIST}`,
    ),

  /** Entering the approved status posts, leaving it reverses, from whichever screen. */
  saveChangeOrder: record =>
    inTransaction(() => {
      const previous = rowById('change_orders', record.id);
      const { id } = upsert('change_orders', withDivision(record, previous), record.id);
      const saved = rowById('change_orders', id)!;
      if (!previous || !isApprovedCo(previous)) return isApprovedCo(saved) ? { id, posted: postApproval(saved) } : { id };
      if (!isApprovedCo(saved)) return { id, reverted: reversePostings(previous) };
      if (saved.project_id !== previous.project_id) throw new Error('An approved change order cannot move to another project');
      movePostings(previous, saved);
      return { id };
    }),

  deleteChangeOrder: id =>
    inTransaction(() => {
      const stored = rowById('change_orders', id);
      const reverted = stored && isApprovedCo(stored) && reversePostings(stored);
      run('delete from change_orders where id = ?', id);
      return { id, jeRemoved: 0, ceRemoved: 0, ...reverted };
    }),

  /** Reverses the postings without changing the status. */
  revertChangeOrderImpact: target =>
    inTransaction(() => {
      if (!target?.project_id || !target.id) return { success: false, error: 'project_id and id required' };
      const stored = rowById('change_orders', target.id);
      if (stored?.project_id !== Number(target.project_id)) return { success: false, error: 'Change order not found' };
      return { success: true, ...reversePostings(stored) };
    }),

  createCoFromEstimate: ({ project_id, estimate_id, name, description, co_value, contract_price_before }) =>
    inTransaction(() => {
      existingProject(project_id);
      const co_number = nextNumber(project_id);
      const changeOrder = withDivision({
        project_id,
        co_number,
        type: 'estimate-linked',
        description,
        co_value: co_value ?? 0,
        contract_price_before: contract_price_before ?? 0,
        contract_price_after: roundCents(num(contract_price_before) + num(co_value)),
        status: 'pending',
        scope: name,
        category: 'Owner Directed',
        source: `Estimate #${estimate_id}`,
      });
      return { id: upsert('change_orders', changeOrder).id, co_number };
    }),
};

const fromRfi: Handlers<typeof documents> = {
  /** Once for each RFI. The change order is a draft: nothing is posted. */
  convertRfiToCo: ({ rfiId }) =>
    inTransaction(() => {
      if (!rfiId) throw new Error('rfiId required');
      const rfi = existing('rfis', rfiId, 'rfi not found');
      if (rfi.converted_to_co_id) return { id: rfi.converted_to_co_id, alreadyConverted: true };
      const co_value = num(rfi.cost_impact, num(rfi.cost_impact_estimate));
      const changeOrder = upsert('change_orders', {
        project_id: rfi.project_id,
        co_number: `COR-from-RFI-${rfi.rfi_number || rfi.id}`,
        // An addition always counts as positive, which would turn a saving into a charge.
        type: co_value < 0 ? 'Deduction' : 'Addition',
        description: `Converted from RFI ${rfi.rfi_number ?? ''}: ${rfi.question || rfi.description || ''}`.slice(0, LONGEST_DESCRIPTION),
        co_value,
        status: 'draft',
        submitted_date: todayIso(),
      });
      updateRow('rfis', rfi.id, { converted_to_co_id: changeOrder.id });
      return changeOrder;
    }),
};

const approval: Handlers<typeof wiring> = {
  approveChangeOrder: id =>
    inTransaction(() => {
      const changeOrder = existing('change_orders', id, `change_order ${id} not found`);
      if (isApprovedCo(changeOrder)) throw new Error('change order already approved');
      updateRow('change_orders', id, { status: 'approved' });
      return { co_id: id, project_id: changeOrder.project_id, co_value: coValue(changeOrder), ...postApproval(changeOrder) };
    }),
};

export const changeOrders = { ...records, ...fromRfi, wiring: approval };
