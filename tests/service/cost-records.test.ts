import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { todayIso } from '../../src/rules/values/dates.ts';
import { row, rows, run, value } from '../../src/service/core/database.ts';
import { insertRow } from '../../src/service/core/writer.ts';
import { setSetting } from '../../src/service/settings/store.ts';
import { data } from '../support/answer.ts';
import { startService, type TestService } from '../support/service.ts';

let service: TestService;
let project: number;
beforeEach(async () => {
  service = await startService();
  project = insertRow('projects', { name: 'Tower' }).id;
});
afterEach(() => service.close());

const line = (fields: object) => insertRow('masterformat_budget', { project_id: project, ...fields }).id;
const closeBooks = (through: string) => setSetting('books_locked_through', through);

describe('the budget', () => {
  it('is returned with its current changes, cost and commitments', async () => {
    const drywall = line({ scope: 'Drywall', division_id: '09', original_budget: 1000, transfer_adj: -200, committed: 77 });
    const of = { project_id: project, scope: 'Drywall', division_id: '09' };
    insertRow('change_orders', { ...of, status: 'Approved', type: 'deduction', co_value: 300 });
    insertRow('cost_entries', { ...of, amount: 50, status: 'approved' });
    insertRow('purchase_orders', { ...of, amount: 40, status: 'issued' });
    insertRow('subcontractors', { project_id: project, trade: 'drywall', contract_value: 60 });
    expect(await data(service.api.getBudget(project))).toMatchObject([
      { id: drywall, approved_cos: -300, actual_cost: 50, committed: 100, revised_budget: 500 },
    ]);
    expect(await data(service.api.getBudget(99))).toEqual([]);
  });

  it('keeps what was transferred when a line or a batch is saved', async () => {
    const id = line({ scope: 'Drywall', transfer_adj: 500 });
    await data(service.api.saveBudget({ id, notes: 'a', transfer_adj: 0 }));
    expect(await data(service.api.saveBudgetBatch([{ id, notes: 'b', transfer_adj: 0 }]))).toEqual({ ok: true, count: 1 });
    expect(row('select notes, transfer_adj from masterformat_budget')).toEqual({ notes: 'b', transfer_adj: 500 });
    expect((await service.api.saveBudgetBatch([{ scope: 'New' }, { id: 999, notes: 'c' }])).success).toBe(false);
    expect(value('select count(*) from masterformat_budget')).toBe(1);
  });
});

describe('budget transfers', () => {
  it('move what a line has, and are undone once', async () => {
    const [from, to] = [line({ scope: 'A', original_budget: 1000 }), line({ scope: 'B' })];
    insertRow('change_orders', { project_id: project, scope: 'A', status: 'approved', type: 'credit', co_value: 300 });
    const transfer = { project_id: project, from_line_id: from, to_line_id: to, amount: 700, reason: ' short ' };
    const refusals: [object, string][] = [
      [{ id: 1 }, "Transfers can't be edited — reverse it and make a new one"],
      [{ project_id: undefined }, 'Transfer needs a project'],
      [{ amount: 0.004 }, 'Amount must be more than $0'],
      [{ reason: ' ' }, 'Give a reason for the transfer'],
      [{ to_line_id: from }, 'Pick two different budget lines'],
      [{ to_line_id: 99 }, 'Budget line not found on this project'],
      [{ amount: 700.01 }, 'Only $700.00 available on that line to move'],
      [{ reverses_id: 99 }, 'Transfer to reverse not found'],
    ];
    for (const [change, error] of refusals) {
      expect(await service.api.saveBudgetTransfer({ ...transfer, ...change })).toEqual({ success: false, error });
    }
    const { id } = await data(service.api.saveBudgetTransfer(transfer));
    expect(await data(service.api.getBudgetTransfers(project))).toMatchObject([
      { id, reason: 'short', transfer_date: todayIso(), created_by: 'test-admin' },
    ]);
    const adjusted = () =>
      rows<{ transfer_adj: number }>('select transfer_adj from masterformat_budget order by id').map(b => b.transfer_adj);
    expect(adjusted()).toEqual([-700, 700]);

    const reversal = { ...transfer, from_line_id: to, to_line_id: from, reverses_id: id };
    await data(service.api.saveBudgetTransfer(reversal));
    expect(adjusted()).toEqual([0, 0]);
    expect(await service.api.saveBudgetTransfer(reversal)).toEqual({ success: false, error: 'That transfer is already reversed' });

    closeBooks('2026-03-31');
    expect((await service.api.saveBudgetTransfer({ ...transfer, transfer_date: '2026-03-31' })).success).toBe(false);
    expect(adjusted()).toEqual([0, 0]);
  });
});

describe('bank reconciliations', () => {
  const item = (key: string, amount: number, date = '2026-03-10') => ({ key, date, description: '', amount });
  const save = (fields: object) =>
    service.api.saveBankRec({ project_id: project, statement_date: '2026-03-31', status: 'completed', ...fields } as never);

  it('follow each other, each from the balance of the one before', async () => {
    const march = { opening_balance: 1000, statement_balance: 1250, cleared_items: [item('a', 300), item('b', -50), item('', 9)] };
    expect(await save({ ...march, statement_balance: 1250.01 })).toEqual({
      success: false,
      error: 'Not balanced — difference $0.01. Save it as a draft or find the difference first.',
    });
    await data(save({ ...march, statement_balance: 1, status: 'draft' }));
    await data(save({ ...march, statement_balance: 2, status: 'draft' }));
    expect(rows('select status, statement_balance, cleared_total from bank_reconciliations')).toEqual([
      { status: 'draft', statement_balance: 2, cleared_total: 250 },
    ]);
    await data(save(march));

    const april = { statement_date: '2026-04-30', statement_balance: 1350, opening_balance: 7, cleared_items: [item('c', 100)] };
    const refusals: [object, string][] = [
      [{ statement_balance: ' ' }, 'Enter the statement ending balance'],
      [{ statement_date: '2026-03-31' }, 'Statement date must be after the last reconciliation (2026-03-31)'],
      [{ cleared_items: [item('a', 100)] }, 'Some ticked items were already cleared on an earlier reconciliation — reload and try again'],
      [{ cleared_items: [item('c', 100, '2026-05-01')] }, 'Ticked items dated after the statement date'],
    ];
    for (const [change, error] of refusals) expect(await save({ ...april, ...change })).toEqual({ success: false, error });
    await data(save(april));
    expect(await data(service.api.getBankRecs(project))).toMatchObject([
      { opening_balance: 1250, cleared_total: 100, reconciled_by: 'test-admin' },
      { opening_balance: 1000 },
    ]);
  });

  it('are undone from the last one back, as far as the books are open', async () => {
    const [march, april] = [
      await data(save({ statement_balance: 0 })),
      await data(save({ statement_date: '2026-04-30', statement_balance: 0 })),
    ];
    await data(save({ statement_date: '2026-05-31', statement_balance: 5, status: 'draft' }));
    closeBooks('2026-03-31');
    const undo = (id: number) => service.api.deleteBankRec({ project_id: project, id });
    expect(await undo(march.id)).toEqual({ success: false, error: 'Only the most recent reconciliation can be undone' });
    expect(await undo(april.id)).toEqual({ success: true, data: { deleted: april.id } });
    expect(rows('select id from bank_reconciliations')).toEqual([{ id: march.id }]);
    expect(await undo(march.id)).toEqual({
      success: false,
      error: 'Books are closed through 2026-03-31. Reopen it in Accounting → Close books to undo this reconciliation.',
    });
  });
});

describe('overhead allocations', () => {
  const posted = () => rows('select amount, description, division_id, status from cost_entries order by id');

  it('charge their project once, however often they are saved', async () => {
    line({ scope: 'Overhead', division_id: '01' });
    const pool = insertRow('overhead_pools', { name: 'Office' }).id;
    const charge = { amount: 250.46, description: 'Office (2026-Q1)', division_id: '01', status: 'approved' };
    const allocation = { pool_id: pool, project_id: project, period: '2026-Q1', allocation_amount: 250.456, auto_post: true };
    const { id } = await data(service.api.saveOverheadAllocation(allocation));
    expect(posted()).toEqual([charge]);
    await data(service.api.saveOverheadAllocation({ id, notes: 'again', auto_post: true }));
    expect(posted()).toEqual([charge]);
    expect(value('select cost_entry_id from overhead_allocations')).toBe(value('select id from cost_entries'));
    await data(service.api.saveOverheadAllocation({ id, auto_post: false, notes: '' }));
    expect(posted()).toEqual([]);
    expect(value('select cost_entry_id from overhead_allocations')).toBeNull();
  });

  it('are left whole when one of their costs lies in closed books', async () => {
    const pool = insertRow('overhead_pools', { name: 'Office' }).id;
    const allocate = (period: string) => ({ pool_id: pool, project_id: project, period, allocation_amount: 10, auto_post: true });
    const [open, closed] = [
      await data(service.api.saveOverheadAllocation(allocate('open'))),
      await data(service.api.saveOverheadAllocation(allocate('closed'))),
    ];
    const entry = value<number>('select cost_entry_id from overhead_allocations where id = ?', closed.id);
    run('update cost_entries set entry_date = ? where id = ?', '2026-01-31', entry);
    closeBooks('2026-01-31');

    const refused = {
      success: false,
      error: 'Books are closed through 2026-01-31. Reopen it in Accounting → Close books to change this.',
    };
    expect(await service.api.deleteOverheadPool(pool)).toEqual(refused);
    expect(await service.api.deleteOverheadAllocation(closed.id)).toEqual(refused);
    expect(await service.api.saveOverheadAllocation({ ...allocate('x'), id: closed.id })).toEqual(refused);
    expect(posted()).toHaveLength(2);
    expect(value('select count(*) from overhead_allocations')).toBe(2);
    expect(await service.api.deleteOverheadAllocation(open.id)).toMatchObject({ success: true });
    expect(posted()).toHaveLength(1);
  });
});
