import type { cost } from '../../contract/cost.ts';
import type { Handlers } from '../../contract/operation.ts';
import { availableToTransfer } from '../../rules/cost/costs.ts';
import { toIsoDate } from '../../rules/values/dates.ts';
import { roundCents } from '../../rules/values/money.ts';
import { callerName } from '../core/caller.ts';
import { inTransaction, run, value } from '../core/database.ts';
import { upsert } from '../core/writer.ts';
import { budgetOf } from './budget.ts';

const transferred = (column: 'to_line_id' | 'from_line_id') =>
  `(select coalesce(sum(amount), 0) from budget_transfers t where t.project_id = b.project_id and t.${column} = b.id)`;

function recomputeTransfers(project: number): void {
  run(
    `update masterformat_budget as b set transfer_adj = round(${transferred('to_line_id')} - ${transferred('from_line_id')}, 2) where project_id = ?`,
    project,
  );
}

export const budgetTransfers: Handlers<typeof cost, 'saveBudgetTransfer'> = {
  /** A transfer is final: it is undone by one in the other direction, once. */
  saveBudgetTransfer(transfer) {
    if (transfer.id) throw new Error("Transfers can't be edited — reverse it and make a new one");
    const [project, from, to, reversed] = [transfer.project_id, transfer.from_line_id, transfer.to_line_id, transfer.reverses_id].map(
      Number,
    );
    const amount = roundCents(transfer.amount);
    const reason = String(transfer.reason ?? '').trim();
    if (!project) throw new Error('Transfer needs a project');
    if (amount <= 0) throw new Error('Amount must be more than $0');
    if (!reason) throw new Error('Give a reason for the transfer');
    if (!from || !to || from === to) throw new Error('Pick two different budget lines');

    return inTransaction(() => {
      const lines = budgetOf(project);
      const giving = lines.find(line => line.id === from);
      if (!giving || !lines.some(line => line.id === to)) throw new Error('Budget line not found on this project');
      if (reversed) {
        if (!value('select 1 from budget_transfers where id = ? and project_id = ?', reversed, project)) {
          throw new Error('Transfer to reverse not found');
        }
        if (value('select 1 from budget_transfers where reverses_id = ?', reversed)) throw new Error('That transfer is already reversed');
      } else {
        const available = availableToTransfer(giving);
        if (amount > available + 0.005) throw new Error(`Only $${available.toFixed(2)} available on that line to move`);
      }
      const saved = upsert('budget_transfers', {
        project_id: project,
        from_line_id: from,
        to_line_id: to,
        amount,
        reason,
        transfer_date: transfer.transfer_date?.slice(0, 10) || toIsoDate(new Date()),
        created_by: callerName(),
        reverses_id: reversed || null,
      });
      recomputeTransfers(project);
      return saved;
    });
  },
};
