/*
 * Drives the accounting service from outside: a test seeds rows, calls the service through
 * `books.api`, then checks the answer and what the tables hold afterwards. `add`, `insertRow` and
 * `run` put rows in directly, so a test can set up states without going through the call it
 * examines. `data` unwraps a successful answer, while refusals are compared whole with `refused`
 * or `booksClosed`. The tests share one `books`, and several of them count whole tables or expect
 * the id 1, so they rely on starting from fresh books. Within a test the order of calls matters,
 * because later expectations build on earlier writes.
 */
import Database from 'better-sqlite3';
import { describe, expect, it, vi } from 'vitest';
import { addDaysIso, todayIso } from '../../src/rules/values/dates.ts';
import { SQL_COST_ACTUAL } from '../../src/rules/values/statuses.ts';
import { database, rowById, rows, run, value } from '../../src/service/core/database.ts';
import { insertRow } from '../../src/service/core/writer.ts';
import { setSetting } from '../../src/service/settings/store.ts';
import { data } from '../support/answer.ts';
import { booksClosed, freshBooks, refused } from '../support/books.ts';

/**
 * Seeded rows belong to `books.project` unless a test passes its own `project_id`, as some do with
 * 99 or null. `add` returns the id of the new row.
 */
const books = freshBooks();
const { add } = books;

describe('a cost entry', () => {
  it('warns of the budget that it exceeds, in the division of its scope', async () => {
    // The budget is 10,000. An entry of 8,950 makes 89.5 % and stays quiet; 1,046 more makes
    // 9,996, which is 99.96 %. That is shown as 100 but is still a warning, so the level comes
    // from the unrounded share.
    add('masterformat_budget', { scope: 'Drywall', division_id: '09', division_name: 'Finishes', original_budget: 10_000 });
    // This line is at 95 of 100. The exact comparisons below fail if it is reported along with an
    // entry for Drywall.
    add('masterformat_budget', { scope: 'Steel', division_id: '05', original_budget: 100, actual_cost: 95 });
    const entry = { project_id: books.project, scope: 'Drywall' };
    const { id, budget_warnings } = await data(books.api.addCostEntry({ ...entry, amount: 8950 }));
    expect([budget_warnings, rowById('cost_entries', id)!.division_id]).toEqual([[], '09']);
    expect((await data(books.api.addCostEntry({ ...entry, amount: 1046 }))).budget_warnings).toEqual([
      { code: '09', label: 'Finishes', pct: 100, level: 'warning' },
    ]);
    // Raising the first entry by 4 brings the total to exactly 10,000, and reaching the budget is
    // already critical. The request names no scope, so the division has to come from the stored
    // entry.
    expect((await data(books.api.updateCostEntry(id, { project_id: books.project, amount: 8954 }))).budget_warnings).toMatchObject([
      { code: '09', level: 'critical' },
    ]);
  });

  it('is measured against all lines of its scope and division together', async () => {
    // Two lines make 1,000 together. Against the first line alone, 700 would already be 117 %;
    // against both it is 70 % and gives no warning.
    for (const original_budget of [600, 400]) add('masterformat_budget', { scope: 'Concrete', division_id: '03', original_budget });
    const warnings = async (amount: number) =>
      (await data(books.api.addCostEntry({ project_id: books.project, scope: 'Concrete', amount }))).budget_warnings;
    // The awaits run one after the other, so the second entry comes on top of the first: 700 + 350
    // = 1,050, or 105 %.
    expect([await warnings(700), await warnings(350)]).toMatchObject([[], [{ pct: 105, level: 'critical' }]]);
  });

  it.each([null, '07'])('of division %s warns of its own scope only in a budget without divisions', async division_id => {
    // Both scopes are near their limit, Drywall at 95 and EIFS at 96. One warning labelled EIFS
    // shows that they are neither pooled (191 of 200) nor both reported.
    for (const scope of ['EIFS', 'Drywall']) add('masterformat_budget', { scope, division_id: '', original_budget: 100 });
    add('cost_entries', { scope: 'Drywall', amount: 95 });
    const { budget_warnings } = await data(books.api.addCostEntry({ project_id: books.project, scope: 'EIFS', division_id, amount: 96 }));
    expect(budget_warnings).toMatchObject([{ label: 'EIFS', pct: 96 }]);
  });

  it('reaches the list that a window keeps, however and by whomever it was written', async () => {
    const { api, project } = books;
    const otherProject = insertRow('projects', { name: 'Annex' }).id;
    // The third row has no date and its id is not needed. SQLite sorts null below other values, so
    // it comes last in the descending list.
    const [first, second] = ['2026-01-05', '2026-02-05', null].map(entry_date => add('cost_entries', { scope: 'EIFS', entry_date }));
    // A second connection to the same database file stands for another computer. Its write does
    // not pass through the connection that the service uses, so the kept list has to notice it in
    // some other way.
    const otherComputer = new Database(database().name);
    // The writes run in this order on the same rows: through the service, by plain SQL, in a
    // transaction that is rolled back, and from the other connection. The first carries 0.1 + 0.2
    // and a text with quotes, brackets and a line break, which must come back exactly as stored.
    const writes = [
      () => api.addCostEntry({ project_id: project, amount: 0.1 + 0.2, description: '["2×4"]\n', entry_date: '2026-01-05' }),
      () => api.updateCostEntry(first!, { amount: 12, entry_date: '2026-03-01' }),
      () => api.renameScopeCascade(project, 'EIFS', 'Stucco'),
      () => run('update cost_entries set project_id = ? where id = ?', otherProject, second),
      () => database().exec('begin; delete from cost_entries; rollback'),
      () => otherComputer.exec('update cost_entries set amount = amount + 1').close(),
      () => api.deleteCostEntry(first!),
    ];
    // Reads the list once before the writes, so that there is something kept to go stale. The
    // second element is the row of `first`: February sorts ahead of it and the undated row after
    // it.
    const [, unchanged] = await data(api.getCostEntries(project));
    for (const write of writes) {
      await write();
      const kept = await data(api.getCostEntries(project));
      // The query goes straight to the table and serves as the truth for both content and order
      // after each write.
      expect(kept).toEqual(rows('select * from cost_entries where project_id = ? order by entry_date desc, id desc', project));
      // There are four rows at most here, so a limit of 10 cuts nothing off and the limited answer
      // must equal the full one.
      expect(await data(api.getCostEntries(project, { limit: 10 }))).toEqual(kept);
      // The same object: it was not fetched again.
      if (write === writes[0]) expect(kept).toContain(unchanged);
    }
  });

  it('is not written with an amount that is no number, an id that is gone or a closed date', async () => {
    // The entry is dated on the very day of the lock set next, which proves that the lock includes
    // its last day.
    const id = add('cost_entries', { amount: 5, entry_date: '2026-03-31' });
    await data(books.api.setBooksLock('2026-03-31'));
    // The cast gets the text past the type checker, so that the check at run time is what answers.
    expect(await books.api.addCostEntry({ amount: '1,200' as never })).toEqual(refused('Amount must be a number, not "1,200"'));
    expect(await books.api.addCostEntry({ project_id: 99, amount: 1 })).toEqual(refused('project 99 not found'));
    expect(await books.api.updateCostEntry(99, { amount: 1 })).toEqual(refused('upsert: cost_entries row 99 not found'));
    // The new date is open, but the stored one is closed. Both count, or an entry could be moved
    // out of closed books.
    expect(await books.api.updateCostEntry(id, { entry_date: '2026-04-01' })).toEqual(booksClosed('2026-03-31'));
    expect(await books.api.deleteCostEntry(id)).toEqual(booksClosed('2026-03-31'));
    // A limit of 0 still returns the row. The single entry with its old amount also shows that
    // none of the refused calls wrote anything.
    expect(await data(books.api.getAllCostEntries({ limit: 0 }))).toMatchObject([{ amount: 5, project_name: 'Tower' }]);
  });
});

it('a transfer is reversed by its own lines and amount, whatever the request names', async () => {
  const [from_line_id, to_line_id] = [add('masterformat_budget', { original_budget: 100 }), add('masterformat_budget')];
  const transfer = { project_id: books.project, from_line_id, to_line_id, reason: 'Short' };
  const { id } = await data(books.api.saveBudgetTransfer({ ...transfer, amount: 40 }));
  // The request repeats the direction of the original and names a million. Both lines still return
  // to 0, so the 40 and the two lines are taken from the stored transfer; with the amount of the
  // request they would be off by 999,960.
  await data(books.api.saveBudgetTransfer({ ...transfer, amount: 1_000_000, reverses_id: id }));
  expect(rows('select transfer_adj from masterformat_budget')).toEqual([{ transfer_adj: 0 }, { transfer_adj: 0 }]);
});

it('a line or scope stays as long as it holds or lacks transferred budget', async () => {
  const [from_line_id, to_line_id] = ['Drywall', 'Paint'].map(scope => add('masterformat_budget', { scope, original_budget: 100 }));
  const transfer = { project_id: books.project, from_line_id, to_line_id, amount: 25.33, reason: 'Short' };
  const { id } = await data(books.api.saveBudgetTransfer(transfer));
  // The odd cents check that the message shows the amount in full. `way` tells the two sides
  // apart: the giving line lacks the money, the receiving line holds it.
  const stays = (way: string) => refused(`$25.33 was transferred ${way} this budget. Reverse the transfer first, under Transfer.`);
  expect(await books.api.deleteBudget(from_line_id!)).toEqual(stays('out of'));
  // Deleting by scope must meet the same barrier as deleting the line itself, or it would be a way
  // around it.
  expect(await books.api.deleteScopeCascade(books.project, 'Paint')).toEqual(stays('into'));
  await data(books.api.saveBudgetTransfer({ ...transfer, reverses_id: id }));
  await data(books.api.deleteScopeCascade(books.project, 'Paint'));

  // Older versions deleted the other line of a transfer, which nothing can reverse since.
  add('budget_transfers', { from_line_id: 999, to_line_id: from_line_id!, amount: 5, reason: 'Old', transfer_date: '2026-01-01' });
  await data(books.api.deleteBudget(from_line_id!));
  expect(value('select count(*) from masterformat_budget')).toBe(0);
});

describe('a scope', () => {
  // Spreads one scope over the tables that refer to it, some by `scope` and some by `trade`. The
  // dates matter to the removal test: the invoice lies on 31 January, the cost entry and the time
  // sheet on 1 February.
  async function drywall() {
    for (const table of ['masterformat_budget', 'scope_changes', 'schedule_of_values', 'purchase_orders'] as const)
      add(table, { scope: 'Drywall' });
    add('cost_entries', { scope: 'Drywall', entry_date: '2026-02-01' });
    // Carries the same scope in another project. It is the one cost entry that must be left after
    // the removal.
    add('cost_entries', { scope: 'Drywall', project_id: 99 });
    add('invoices', { scope: 'Drywall', invoice_date: '2026-01-31' });
    add('subcontractors', { trade: 'Drywall' });
    add('crew_time_sheets', { trade: 'Drywall', work_date: '2026-02-01' });
    // Saved through the service and not with `add`, because the approval has to take effect: it
    // raises the contract value from 100,000 to 100,500.
    await data(
      books.api.saveChangeOrder({ project_id: books.project, co_number: '5', scope: 'Drywall', status: 'Approved', co_value: 500 }),
    );
  }
  const count = async (scope: string) => (await data(books.api.countScopeImpact(books.project, scope))).total;

  it('is renamed everywhere in its project, commitments included', async () => {
    await drywall();
    // The new name differs in case alone, so a comparison that ignores case would take the rename
    // for no change.
    expect((await data(books.api.renameScopeCascade(books.project, 'Drywall', 'drywall'))).renamed).toMatchObject({ sov: 1, total: 6 });
    // The total of 6 is lower than the number of rows that carry the name here, so these three
    // tables are read directly.
    for (const column of ['scope from purchase_orders', 'trade from subcontractors', 'trade from crew_time_sheets'])
      expect(value(`select ${column}`)).toBe('drywall');
    expect([await count('Drywall'), await count('drywall')]).toEqual([0, 6]);
  });

  it('is removed with its postings, or not at all when a row lies in closed books', async () => {
    await drywall();
    await data(books.api.setBooksLock('2026-01-31'));
    expect(await books.api.deleteScopeCascade(books.project, 'Drywall')).toEqual(booksClosed('2026-01-31'));
    // The refusal must come before anything is lost: the scope still counts 6 rows and the change
    // order is still part of the contract value.
    expect([await count('Drywall'), books.contractValue()]).toEqual([6, 100_500]);
    // Moving the lock back by one day frees the invoice of 31 January, the row that stood in the
    // way.
    await data(books.api.setBooksLock('2026-01-30'));
    expect((await data(books.api.deleteScopeCascade(books.project, 'Drywall'))).removed.total).toBe(6);
    expect(books.contractValue()).toBe(100_000);
    const left = ['schedule_of_values', 'journal_entries', 'cost_entries'].map(table => value(`select count(*) from ${table}`));
    expect(left).toEqual([0, 0, 1]);
  });

  it('is kept while a line of it is billed, or a payment or credit note names its bill', async () => {
    // A function, because the same removal is tried again after each obstacle is set up or lifted.
    const remove = () => books.api.deleteScopeCascade(books.project, 'Cladding');
    const line = add('schedule_of_values', { scope: 'Cladding', description: 'Panels', prev_billed: 120_000 });
    const invoice_id = add('invoices', { scope: 'Cladding', invoice_number: 'C-9', total: 10_500 });
    expect(await remove()).toEqual(refused('"Cladding" must stay: "Panels" in its schedule of values has been billed.'));
    await data(books.api.saveSOV({ id: line, prev_billed: 0 }));
    await data(books.api.saveInvoice({ id: invoice_id, status: 'paid' }));
    expect(await remove()).toEqual(refused('"Cladding" must stay: its invoice C-9 is paid.'));
    // Takes the invoice out of the paid state, so that the next refusals come from the payment or
    // credit note and not from its status.
    await data(books.api.saveInvoice({ id: invoice_id, status: 'approved' }));
    const settled = refused('Invoice C-9 has payments or credit notes. Delete those first: choose "Record payment / credit note".');
    for (const [table, deleteEntry] of [
      ['payments', books.api.deletePayment],
      ['credit_notes', books.api.deleteCreditNote],
    ] as const) {
      const entry = add(table, { invoice_id, amount: 100 });
      expect([await remove(), await books.api.deleteInvoice(invoice_id)]).toEqual([settled, settled]);
      // Deletes the entry before the next round, so that the credit note has to block without help
      // from the payment.
      await data(deleteEntry(entry));
    }
    const changeOrder = { project_id: books.project, co_number: '9', co_value: 500, status: 'approved', scope: 'Cladding' };
    const { id } = await data(books.api.saveChangeOrder(changeOrder));
    // Approving the change order gave it a schedule line of its own, linked by `co_id`. Plain SQL
    // marks that line as billed, and the refusal then names the change order instead of the line.
    run('update schedule_of_values set prev_billed = 1 where co_id = ?', id);
    expect(await remove()).toEqual(refused('"Cladding" must stay: its change order CO-9 has been billed.'));
    run('update schedule_of_values set prev_billed = 0 where co_id = ?', id);
    expect((await data(remove())).removed.total).toBe(3);
  });
});

describe('cash flow', () => {
  it('adds the loan draws that brought money to the actual side, until their source is deleted', async () => {
    const financing_source_id = add('financing_sources', { source_name: 'Loan' });
    add('cashflow_actual', { period: '2026-03', net: 1000 });
    // Funded and approved draws both count: 200 and 300 fall in March, 70 in February.
    for (const [draw_date, amount] of Object.entries({ '2026-03-02': 200, '2026-03-30': 300, '2026-02-10': 70, '': 9 })) {
      add('loan_draws', { financing_source_id, draw_date, amount, status: amount === 200 ? 'funded' : 'approved' });
    }
    // The amount is large enough that counting either of these draws would show at once in the
    // March figure.
    for (const status of ['pending', 'rejected']) {
      add('loan_draws', { financing_source_id, draw_date: '2026-03-03', amount: 5000, status });
    }
    // February has no stored row, so one is made up from its draw and has no id. March adds its
    // draws to the stored row: 1,000 + 500 = 1,500.
    expect((await data(books.api.getCashflow(books.project))).actual).toMatchObject([
      { id: null, period: '2026-02', net: 70, _from_loan_draws: true },
      { period: '2026-03', net: 1500, _draws: 500, _includes_draws: true },
    ]);
    await data(books.api.deleteFinancingSource(financing_source_id));
    // March is back at 1,000, so the draws are added when the list is read and not written into
    // the stored net.
    expect((await data(books.api.getCashflow(books.project))).actual).toMatchObject([{ period: '2026-03', net: 1000 }]);
  });

  it('moves a row to the other side without touching the row of the same id there', async () => {
    const id = add('cashflow_forecast', { period: '2026-05', net: 1, notes: 'Crane' });
    // Each side numbers its own rows. The equal ids are the condition of this test, so they are
    // checked and not assumed.
    expect(add('cashflow_actual', { period: '2026-04', net: 2 })).toBe(id);
    // `from_type` tells in which table the id is to be found, `type` where the row goes. The
    // request leaves out `notes`, which must move along from the stored row.
    await data(books.api.saveCashflow({ id, net: 3, type: 'actual', from_type: 'forecast' }));
    expect(await data(books.api.getCashflow(books.project))).toMatchObject({
      forecast: [],
      actual: [
        { id, net: 2 },
        { period: '2026-05', net: 3, notes: 'Crane' },
      ],
    });
  });
});

it('earned value is reconciled, and the portfolio added up, from budget, changes and cost', async () => {
  // Ten of forty days have passed, so a quarter of the budget is planned by now: 4,200 × 0.25 =
  // 1,050.
  run(
    'update projects set start_date = ?, end_date = ? where id = ?',
    addDaysIso(todayIso(), -10),
    addDaysIso(todayIso(), 30),
    books.project,
  );
  add('masterformat_budget', { original_budget: 1000, percent_complete: 50 });
  add('masterformat_budget', { original_budget: 3000, percent_complete: 10 });
  // A deduction is stored as a positive value and subtracted: 4,000 + 500 − 300 = 4,200. The two
  // spellings of the status both count as approved.
  add('change_orders', { status: 'Approved', type: 'Deduction', co_value: 300 });
  add('change_orders', { status: 'approved', co_value: 500 });
  add('cost_entries', { amount: 1000 });
  add('cost_entries', { amount: 77, status: 'rejected' });
  // The forecast follows from the rest: cpi = 900 / 1,000 = 0.9, eac = 4,200 / 0.9 = 4,666.67 and
  // vac = 4,200 − 4,666.67. The ac of 1,000 leaves out the rejected 77.
  const figures = { bac: 4200, pv: 1050, ev: 900, ac: 1000, cpi: 0.9, eac: 4666.67, vac: -466.67 };
  expect(await data(books.api.wiring.reconcileEVM(books.project))).toMatchObject({ ...figures, budget_lines: 2 });
  // Needs the reconciliation above, which stores the snapshot. Here tcpi is the work left over the
  // money left: (4,200 − 900) / (4,200 − 1,000).
  expect(await data(books.api.getEvmSnapshots(books.project))).toMatchObject([{ ...figures, etc: 3666.67, tcpi: 3300 / 3200 }]);
  expect(await data(books.api.getProgressOfProjects())).toEqual({ [books.project]: expect.closeTo(900 / 4200) });
  // The 20 % is weighted by budget: (500 + 300) / 4,000. A plain average of 50 and 10 would give
  // 30.
  expect((await data(books.api.getProjectFinancialAggregates()))[books.project]).toEqual({
    original_budget: 4000,
    pct_complete: 20,
    actual_cost: 1000,
    approved_co_total: 200,
    approved_co_count: 2,
  });
});

it('time sheets are priced, and posted to cost once and only into open books', async () => {
  add('masterformat_budget', { scope: 'Framing', division_id: '06' });
  // Priced as 8 × 38.5 + 2 × 1.5 × 38.5 + 1.5 × 2 × 38.5 = 539, plus 27.5 % burden = 687.225,
  // posted as 687.23.
  const hours = { regular_hours: 8, overtime_hours: 2, doubletime_hours: 1.5, base_rate: 38.5, burden_pct: 27.5 };
  const sheet = {
    project_id: books.project,
    work_date: '2026-04-01',
    worker_name: 'Ana',
    worker_role: 'foreman',
    trade: 'Framing',
    ...hours,
  };
  const { id } = await data(books.api.saveCrewTimeSheet(sheet));
  // Saves a note alone. The price expected at the end shows that a partial save keeps the hours
  // and rates.
  await data(books.api.saveCrewTimeSheet({ id, notes: 'Rain after lunch' }));
  // Has no worker and no budget line for its trade, so its posting falls back to a general vendor
  // and gets no division.
  add('crew_time_sheets', { work_date: '2026-04-02', trade: 'Roofing', total_cost: 10 });
  const push = () => books.api.pushTimeSheetsToCost({ projectId: books.project });

  // The lock closes the first sheet but not the one of 2 April. The push is refused as a whole;
  // had it posted the open sheet, the next one would report 1 instead of 2.
  await data(books.api.setBooksLock('2026-04-01'));
  expect(await push()).toEqual(booksClosed('2026-04-01'));
  await data(books.api.setBooksLock(''));
  expect(await data(push())).toEqual({ pushed: 2 });
  // A form may send the sheet back with an empty link to its cost entry. The stored link must
  // survive, or the next push would charge the same hours twice.
  await data(books.api.saveCrewTimeSheet({ ...sheet, id, cost_entry_id: null }));
  expect(await data(push())).toEqual({ pushed: 0 });
  expect(rows('select * from cost_entries order by id')).toMatchObject([
    { amount: 687.23, vendor: 'Ana', division_id: '06', description: 'Time sheet — Ana (foreman): 8h reg + 2h OT + 1.5h DT' },
    { vendor: 'Self-perform crew', scope: 'Roofing', division_id: null },
  ]);
});

it('material used on site is issued and charged together, or not at all', async () => {
  const used = { project_id: books.project, inventory_item_id: insertRow('inventory_items', { name: 'Bolts' }).id, qty: 3, unit_cost: 10 };
  await data(books.api.setBooksLock(todayIso()));
  // The request carries no date, so the use counts as of today, which the lock covers.
  expect(await books.api.wiring.consumeMaterial(null, used)).toEqual(booksClosed(todayIso()));
  await data(books.api.setBooksLock(''));
  // The id 1 and the single rows below show that the refused attempt left nothing behind. The
  // charge is 3 × 10.
  expect(await data(books.api.wiring.consumeMaterial(null, used))).toEqual({ material_consumption_id: 1, amount: 30 });
  // An issue takes stock away, hence the negative quantity. The same reference stands in the cost
  // entry, so the two can be matched.
  expect(rows('select qty, ref_no from inventory_transactions')).toEqual([{ qty: -3, ref_no: 'MC-1' }]);
  expect(rows('select amount, description from cost_entries')).toEqual([{ amount: 30, description: 'Field consumption (MC-1)' }]);
});

it('an order gets no second bill beside a live one that names only its number', async () => {
  const id = add('purchase_orders', { po_number: 'PO-007', amount: 100 });
  // Linked by its typed number alone, in another case and with a trailing space, and still
  // recognised as the bill of this order.
  const typed = add('invoices', { po_number: 'po-007 ', invoice_number: 'A-1' });
  expect(await books.api.wiring.apFromPO(id)).toEqual(
    refused('PO PO-007 already has AP invoice A-1 — open it in Accounts Payable instead'),
  );
  // A void bill no longer counts, so receiving the order may now draft a new one.
  run(`update invoices set status = 'void' where id = ?`, typed);
  expect(await data(books.api.savePurchaseOrder({ id, status: 'received' }))).toEqual({ id, apDrafted: true });
});

it('the report bundle holds every section that can be read, and no secret', async () => {
  setSetting('smtp_pass', 'hunter2');
  // Added first and with an early date, yet the bundle must choose it over the later draft:
  // approval outweighs recency.
  const approved = add('estimates', { name: 'Signed', status: 'Approved', updated_at: '2026-01-01 08:00:00' });
  add('estimates', { name: 'Later draft' });
  add('meeting_minutes', { type: 'Safety' });
  for (const amount of [5, 7]) add('cost_entries', { vendor: 'Acme', amount });
  const warnings: unknown[] = [];
  // Collects the texts in an array of its own, which stays readable after the spy is restored, and
  // keeps the expected warning out of the test output.
  const warn = vi.spyOn(console, 'warn').mockImplementation(text => void warnings.push(text));
  // Makes the read of one section fail. The bundle must still arrive, with that section as an
  // empty list and its name under `unread`.
  database().exec('drop table leed_credits');
  const bundle = await data(books.api.getProjectReportBundle(books.project));
  warn.mockRestore();
  expect(warnings).toEqual([expect.stringContaining('leedCredits')]);
  expect(bundle).toMatchObject({
    estimate: { id: approved, trades: [] },
    meetings: [{ meeting_type: 'Safety' }],
    topVendors: [{ name: 'Acme', total: 12, rows: 2 }],
    leedCredits: [],
    unread: ['leedCredits'],
    holdback: null,
  });
  // The setting was stored at the start of the test; without that, this check would pass for want
  // of anything to leave out.
  expect(bundle!.settings).not.toHaveProperty('smtp_pass');
  expect(await data(books.api.getProjectReportBundle(99))).toBeNull();
});

describe('registers beside the money', () => {
  it('add up the impact of open RFIs, old and new', async () => {
    // Filled in both ways. The 1,000 counts and the 9 does not, or the same impact would be added
    // twice.
    const id = add('rfis', { status: 'Open', cost_impact: 1000, schedule_impact: 3, cost_impact_flag: 1, cost_impact_amount: 9 });
    // Without a status it counts as open and adds its 50. Its 8 days stay out of the sum; the row
    // sets a flag for cost alone.
    add('rfis', { status: null, cost_impact_flag: 1, cost_impact_amount: 50, schedule_impact_days: 8 });
    add('rfis', { status: 'Void', cost_impact: 7 });
    expect(await data(books.api.getRFIImpactRollup(books.project))).toEqual({
      openCount: 2,
      pendingCostImpact: 1050,
      pendingScheduleDays: 3,
      costImpactCount: 2,
      scheduleImpactCount: 1,
    });
    insertRow('rfi_files', { rfi_id: id });
    await data(books.api.deleteRFI(id));
    expect(value('select count(*) from rfi_files')).toBe(0);
  });

  it('give a project its closeout steps once', async () => {
    const steps = () => data(books.api.getCloseoutChecklist(books.project));
    expect((await steps()).map(step => step.sort_order)).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9, 10]);
    // The first read created the steps. A step deleted since must stay deleted, so the second read
    // may not fill the gap.
    run(`delete from project_closeout_steps where step_key = 'sp_published'`);
    expect(await steps()).toHaveLength(9);
  });

  it("list a project's policies before the company's, and documents by folder or type", async () => {
    const company = add('insurance_policies', { project_id: null, policy_kind: 'GL', expiry_date: '2026-01-01' });
    // Expires later and was added later than the company's policy, so neither date nor id puts it
    // first.
    const own = add('insurance_policies', { policy_kind: 'BuildersRisk', expiry_date: '2027-01-01' });
    expect(await data(books.api.listInsurancePolicies(books.project))).toMatchObject([{ id: own }, { id: company }]);
    expect(await data(books.api.listInsurancePolicies())).toMatchObject([{ id: company }]);
    for (const fields of [{ folder: 'Drawings' }, { type: 'Drawings' }, {}]) add('documents', { title: 'A', ...fields });
    expect(await data(books.api.getDocuments(books.project, 'Drawings'))).toHaveLength(2);
  });

  it('keep a single row for the capacity, a payroll week and the scale of a page', async () => {
    const session_id = (await data(books.api.takeoffSaveSession({ project_id: books.project, name: 'Level 1' }))).id;
    for (const figure of [1, 2]) {
      // The id 99 is sent both times, yet the table ends with one row holding the second figure.
      await data(books.api.saveBondingCapacity({ id: 99, single_limit: figure }));
      await data(books.api.saveCertifiedPayroll({ week_ending: '2026-04-04', entries: [{ hours: figure }] }));
      await data(books.api.takeoffSavePageScale({ session_id, page_num: 3, px_per_ft: figure }));
    }
    // The same week, but for a project. It must not overwrite the week saved without one, which
    // still has its 2 hours below.
    await data(books.api.saveCertifiedPayroll({ project_id: books.project, week_ending: '2026-04-04' }));
    expect(rows('select single_limit from bonding_capacity')).toEqual([{ single_limit: 2 }]);
    expect(await data(books.api.getCertifiedPayroll({ weekEnding: '2026-04-04' }))).toMatchObject({ entries: '[{"hours":2}]' });
    expect(await data(books.api.takeoffGetPageScales(session_id))).toMatchObject([{ px_per_ft: 2 }]);
    await data(books.api.takeoffDeleteSession(session_id));
    expect(value('select count(*) from takeoff_page_scales')).toBe(0);
  });

  it('count only real work under way as bonded', async () => {
    for (const fields of [{ status: 'In Progress' }, { status: 'planning' }, { is_demo: 1 }]) {
      insertRow('projects', { name: 'Other', contract_value: 7, ...fields });
    }
    // The 100,000 of the books' own project plus 7 for the one in progress; planned and demo
    // projects add nothing.
    expect(await data(books.api.getBondedInFlight())).toEqual({ bonded_in_flight: 100_007 });
  });

  it("cut a clause's overlong title, but never its text", async () => {
    expect(await books.api.saveContractClause({ title: ' ' })).toEqual(refused('title required'));
    // The leading space shows the order of steps: trimming comes before the cut, since the other
    // way round would leave 199 letters instead of 200.
    await data(books.api.saveContractClause({ title: ` ${'x'.repeat(300)}`, category: '', body: 'y'.repeat(31_491) }));
    expect(await data(books.api.getContractClauses())).toMatchObject([
      { title: 'x'.repeat(200), category: 'General', body: 'y'.repeat(31_491) },
    ]);
  });

  // Terms are merged key by key: `custom` is missing from the typed ones and keeps its stored
  // text, while `addenda` is new and joins them.
  it.each([
    ['{"drawings":"","addenda":"No. 1"}', { drawings: '', custom: 'Site closed in July', addenda: 'No. 1' }],
    ['', undefined],
  ])('put the typed terms of a contract over the stored ones: %s', async (terms_json, terms) => {
    const { id } = await data(
      books.api.saveCcdcContract({ project_id: 1, ccdc_type: 'CCDC 2', terms_json: '{"drawings":"A-501","custom":"Site closed in July"}' }),
    );
    await data(books.api.saveCcdcContract({ id, terms_json }));
    const [contract] = await data(books.api.getCcdcContracts(1));
    expect(contract!.terms_json ? JSON.parse(contract!.terms_json) : undefined).toEqual(terms);
  });
});

// In the first case 50 of the stored 200 is 25 %, whatever percentage was sent. In the second, 1
// of 3 is 33.33…, which agrees with the typed 33.3 up to rounding, so the typed figure stands.
it.each([
  ['follows a total that was corrected meanwhile', { completed_qty: 50, percent_complete: 50 }, 25],
  ['keeps the rounding of its form', { completed_qty: 1, total_qty: 3, percent_complete: 33.3 }, 33.3],
  ['stays as typed without a total', { total_qty: null, percent_complete: 40 }, 40],
])('the percentage of a budget line %s', async (_, typed, percent_complete) => {
  const { id } = await data(books.api.saveBudget({ project_id: 1, scope: 'Panels', total_qty: 200 }));
  await data(books.api.saveBudget({ id, ...typed }));
  expect((await data(books.api.getBudget(1))).find(line => line.id === id)).toMatchObject({ percent_complete });
  await data(books.api.deleteBudget(id));
});

// `as const` keeps the names as literal types, so that `books.api[save]` can be called with type
// checking.
it.each(['saveBudget', 'saveInvoice', 'savePurchaseOrder', 'saveSOV', 'saveCashflow', 'saveDailyReport', 'saveFieldLog'] as const)(
  '%s refuses a project that is gone',
  async save => {
    expect(await books.api[save]({ project_id: 999 })).toEqual(refused('project 999 not found'));
  },
);

// A partial index serves a query only if the query's condition implies its own, and `indexed by`
// forbids falling back to another plan. Whoever changes `SQL_COST_ACTUAL` must therefore change
// the index with it.
it('the index of actual cost has the condition of the rule', () => {
  // SQLite refuses to prepare this when it cannot see that the two agree.
  expect(() => rows(`select amount from cost_entries indexed by idx_cost_entries_actual where ${SQL_COST_ACTUAL}`)).not.toThrow();
});
