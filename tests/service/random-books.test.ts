/*
 * Runs random operations on one set of books and checks after each that the service's results
 * agree with figures worked out separately in SQL and plain arithmetic. The test records the
 * state, draws a step from `stepsFor`, runs it and compares: a refusal must leave the listed
 * tables as they were, a success must leave closed periods alone, and the bank, claims, change
 * orders, statuses and tax return must still add up. `markedByHand` is shared between the steps
 * and the checks, because a status set by hand no longer has to follow from the money.
 */
import { expect, test } from 'vitest';
import type { Answer } from '../../src/contract/operation.ts';
import { buildProjectLedger } from '../../src/rules/accounting/ledger.ts';
import { linesOfClaim, linesWork, rollForward, type SovLine } from '../../src/rules/billing/sov-lines.ts';
import { addDaysIso, todayIso } from '../../src/rules/values/dates.ts';
import { sumOf } from '../../src/rules/values/values.ts';
import type { Row, TableName } from '../../src/schema/tables.ts';
import { booksLockedThrough, PERIOD_LOCK } from '../../src/service/core/books-lock.ts';
import { rowById, rows, value } from '../../src/service/core/database.ts';
import { isUntaxed, splitBill } from '../../src/ui/modules/receivable-payable/payables/rules.ts';
import { data } from '../support/answer.ts';
import { freshBooks } from '../support/books.ts';
import { randomNumbers } from '../support/random.ts';

const books = freshBooks();
const STEPS = 600;
const STARTING_AMOUNT = 100_000;
const SCOPES = ['Concrete', 'Framing', 'Drywall'];
const VENDOR = 7;

/**
 * The caller's text closes the parenthesis opened here, as in `total('transfer_adj) from
 * masterformat_budget')`. Adding 0 turns a rounded -0 into 0, which `toBe(0)` would otherwise
 * reject.
 */
const total = (sql: string) => Math.round(value<number>(`select total(${sql}`)! * 100) / 100 + 0;

/** What a document owes, worked out here in SQL and not by the rules under test. */
const owingSql = (link: string, due: string) =>
  `round(${due} - (select total(amount) from payments where ${link} = d.id) - (select total(amount + tax_amount) from credit_notes where ${link} = d.id), 2)`;
/**
 * The keys are the columns by which both `payments` and `credit_notes` point to a document. A
 * claim owes its `net_amount`, a bill its `total`. The `owing` text refers to the document as `d`,
 * so a query that uses it must give the table that alias.
 */
const DOCUMENTS = {
  claim_id: { table: 'progress_claims', owing: owingSql('claim_id', 'net_amount') },
  invoice_id: { table: 'invoices', owing: owingSql('invoice_id', 'total') },
} as const;
type Link = keyof typeof DOCUMENTS;
const owingOn = (link: Link, id: number) =>
  value<number>(`select ${DOCUMENTS[link].owing} from ${DOCUMENTS[link].table} d where id = ?`, id)!;

/** What the payments moved through the bank, and what a document that was marked paid without any owed after its credit notes. */
const movedSql = (link: Link) => `select total(amount) from (
  select amount from payments where ${link} is not null union all
  select max(0, ${DOCUMENTS[link].owing}) from ${DOCUMENTS[link].table} d
  where status = 'paid' and not exists (select 1 from payments where ${link} = d.id))`;

interface Settled {
  /** With its table: "invoices 3". */
  id: string;
  status: string;
  owing: number;
  paid: number;
  /**
   * Payments and credit notes counted together. A lower count after a step means that one was
   * deleted or moved to another document.
   */
  entries: number;
}
/**
 * The table name is part of the id because a claim and a bill can have the same number.
 */
const settledDocuments = () =>
  Object.entries(DOCUMENTS).flatMap(([link, { table, owing }]) => {
    const count = (entries: string) => `(select count(*) from ${entries} where ${link} = d.id)`;
    return rows<Settled>(`select '${table} ' || id as id, status, ${owing} as owing,
      (select total(amount) from payments where ${link} = d.id) as paid,
      ${count('payments')} + ${count('credit_notes')} as entries from ${table} d`);
  });

/**
 * A document that was only marked as paid stays paid until a payment is recorded, or raised when it was paid in part. One that its payments
 * and credit notes settled owes again without them.
 */
function expectSoundStatuses(before: Settled[]): void {
  const now = new Map(settledDocuments().map(document => [document.id, document]));
  for (const { id, status, owing, paid, entries } of before) {
    const document = now.get(id);
    // Nothing is expected of a document that is gone, was not paid before, owes nothing now or
    // owes what it did before.
    if (!document || status !== 'paid' || document.owing <= 0 || document.owing === owing) continue;
    // A claim of 1000 marked paid without payments stays paid when corrected to 1200. A payment of
    // 400 changes `paid` from 0 to 400 and leaves 600 owing, so it becomes approved. With 300 paid
    // and the rest marked off, a lower total keeps it paid and a higher one reopens it.
    const isPartPaid = document.paid > 0 && (document.paid !== paid || document.owing > owing);
    const isReopened = isPartPaid || document.entries < entries || owing <= 0;
    expect([id, document.status]).toEqual([id, isReopened ? 'approved' : 'paid']);
  }
}

interface Entry {
  day: string;
  amount: number;
  tax: number;
}

/** What the cash-basis return must report, worked out document by document: each counts on the day that settled it, its credit notes not before. */
function settledTaxes(link: Link): Omit<Entry, 'amount'>[] {
  const isClaim = link === 'claim_id';
  const documents = rows<Entry & { id: number; status: string }>(
    `select id, status, tax_amount as tax, paid_date as day, ${isClaim ? 'net_amount' : 'total'} as amount from ${DOCUMENTS[link].table}
     where status ${isClaim ? `<> 'draft'` : `in ('approved', 'paid')`}`,
  );
  return documents.flatMap(({ id, status, ...document }) => {
    // The first field is the day, so `order by 1` sorts by date and `payments.at(-1)` is the
    // latest payment.
    const entries = (table: string, fields: string) => rows<Entry>(`select ${fields} from ${table} where ${link} = ? order by 1`, id);
    const payments = entries('payments', 'payment_date as day, amount');
    // A note settles its amount with tax, but its tax is negative because it reduces what the
    // return reports.
    const notes = entries('credit_notes', 'note_date as day, amount + tax_amount as amount, -tax_amount as tax');
    const lastPaid = payments.at(-1)?.day ?? '';
    // A paid status settles the whole document on its `paid_date`, but only if that is later than
    // the last payment.
    const marked = status === 'paid' && document.day > lastPaid ? [document] : [];
    let left = document.amount;
    // Takes the entries by day until less than half a cent is left; `find` stops there, and its
    // callback lowers `left` on the way. For a bill of 1000 with 600 paid on the 1st and a credit
    // of 400 on the 10th, the tax of both the bill and the credit counts on the 10th. The sort is
    // stable, so on one day payments go before notes.
    const settling = [...payments, ...notes, ...marked]
      .sort((one, other) => one.day.localeCompare(other.day))
      .find(({ amount }) => {
        left -= amount;
        return left < 0.005;
      });
    // Marked as paid on the day of a payment that falls short.
    const day = settling?.day ?? (status === 'paid' ? lastPaid : '');
    // biome-ignore lint/complexity/useMathMinMax: days are texts.
    return day ? [{ ...document, day }, ...notes].map(entry => ({ tax: entry.tax, day: entry.day > day ? entry.day : day })) : [];
  });
}

async function expectSoundReturn(): Promise<void> {
  const always = { fromDate: '2000-01-01', toDate: '2999-12-31', accountingBasis: 'cash' } as const;
  const { months, totals } = await data(books.api.getGstHstReconciliation(always));
  // Released holdback counts on its release date, with no settling to wait for.
  const releases = rows<Entry>('select release_date as day, tax_amount as tax from holdback_releases');
  for (const [side, taxes] of [
    ['outputTax', [...settledTaxes('claim_id'), ...releases]],
    ['inputTax', settledTaxes('invoice_id')],
  ] as const) {
    const inMonth = (month: string) =>
      sumOf(
        taxes.filter(({ day }) => day.startsWith(month)),
        ({ tax }) => tax,
      );
    // The months are compared one by one. The totals after them also catch tax that falls in a
    // month absent from `months`.
    for (const month of months) expect(month[side], `${side} of ${month.period}`).toBeCloseTo(inMonth(month.period), 2);
    expect(totals[side], side).toBeCloseTo(inMonth(''), 2);
  }
}

/** Every guarded amount dated in closed books. The memos of change orders move no money and are not guarded. */
const closedRows = (lock: string) =>
  Object.entries(PERIOD_LOCK).flatMap(([table, { dates, guarded }]) =>
    rows(
      `select id, ${guarded.join(', ')} from ${table} where ${dates[0]} <= ? ${table === 'journal_entries' ? 'and co_id is null' : ''}`,
      lock,
    ),
  );

/**
 * Full contents of the tables in which a refused step might leave half its work. A table that is
 * not listed goes unwatched.
 */
const everything = () =>
  [
    'projects',
    'change_orders',
    'schedule_of_values',
    'masterformat_budget',
    'purchase_orders',
    'goods_receipts',
    ...Object.keys(PERIOD_LOCK),
  ].map(table => JSON.stringify(rows(`select * from ${table}`)));

/** `markedByHand` takes the documents whose status no longer follows from their payments and credit notes. */
function stepsFor(random: () => number, markedByHand: Record<Link, Set<number>>): Record<string, () => Promise<Answer<unknown>>> {
  const { api, project: project_id } = books;
  // An empty list gives undefined in spite of the return type; `any` turns that into 999999, an id
  // meant to match no row.
  const pick = <Item>(items: readonly Item[]): Item => items[Math.floor(random() * items.length)];
  /** One of the newest rows, so that a record meets several steps. */
  const any = (table: TableName, where = 'true') =>
    pick(rows<{ id: number }>(`select id from ${table} where ${where} order by id desc limit 6`))?.id ?? 999_999;
  const amount = (most: number) => Math.round(random() * most * 100) / 100;
  const date = () => addDaysIso(todayIso(), -Math.floor(random() * 90))!;
  const document = () => {
    const link = pick(['claim_id', 'invoice_id'] as const);
    return { link, id: any(DOCUMENTS[link].table) };
  };
  const changeOrder = () => ({
    co_number: pick(['1', '2', 'CO-003', '']),
    type: pick(['Addition', 'Deduction', 'other']),
    co_value: pick([0, amount(5000), -amount(900)]),
  });

  // Without `edited`, which is also the case while there is no payment to correct, it records a
  // new one.
  async function pay(edited?: Row<'payments'>) {
    const { link, id } = document();
    // A payment that stays on its document frees its own amount first: with 600 owing and 400 in
    // this payment, up to 1000 fits. Moved elsewhere, it has only what the other document owes.
    const room = (owingOn(link, id) ?? 0) + (edited?.[link] === id ? edited.amount! : 0);
    // Both links start as null and one is overwritten, so a moved payment lets go of its former
    // document.
    const payment = {
      claim_id: null,
      invoice_id: null,
      [link]: id,
      amount: pick([room, room, room + 0.01, amount(room), amount(room * 2)]),
    };
    const answer = await api.savePayment(edited ? { ...payment, id: edited.id } : { ...payment, project_id, payment_date: date() });
    // The margin lies below a cent: it absorbs floating-point noise, but an accepted `room + 0.01`
    // fails.
    if (answer.success) expect(payment.amount).toBeLessThanOrEqual(room + 0.009);
    return answer;
  }

  /** Bills some of the lines, or changes what a claim billed on them, as the editor does. */
  function claim(edited?: Row<'progress_claims'>) {
    const schedule = rows<SovLine>('select * from schedule_of_values order by division_id, id');
    const lines = edited ? linesOfClaim(edited, rows('select * from progress_claims'), schedule).lines : rollForward(schedule);
    const loaded = lines.map((line, index) => ({ ...line, id: index + 1 }));
    // Both picks may hit the same line. They must come from `loaded` itself, because `includes`
    // compares the objects by identity.
    const changed = [pick(loaded), pick(loaded)];
    const billed = loaded.map(line => (changed.includes(line) ? { ...line, this_period: amount(2000) } : line));
    const work = linesWork(billed);
    // A tax that was typed, which may be none.
    const tax = pick([0, amount(200)]);
    const amounts = { id: edited?.id, project_id, tax_override: tax, tax_amount: tax, gross_amount: work + tax, net_amount: work + tax };
    // A correction sends neither status nor date.
    const started = edited ? {} : { status: pick(['draft', 'submitted', 'approved']), invoice_date: date() };
    return api.saveProgressClaim({ ...amounts, ...started }, { rows: billed, loaded });
  }

  /** As the form sends it: a bill without tax opens on "No tax". A new bill names no order, but repeats the description of one. */
  async function typeBill(edited?: Row<'invoices'>) {
    const order = rowById('purchase_orders', any('purchase_orders'));
    const net = pick([order?.amount, undefined]) ?? amount(4000);
    // A bill without tax stays on 'none' when corrected, so the check below can demand that its
    // tax is still 0.
    const entry = edited && isUntaxed(edited) ? 'none' : pick(['added', 'none'] as const);
    const { pst: _pst, ...amounts } = splitBill(net, { province: 'ON', isUS: false }, entry);
    // The order's description is what lets `billedAgain` recognise the bill as typed for that
    // order.
    const started = edited ? {} : { vendor_id: VENDOR, description: order?.description, status: 'approved', invoice_date: date() };
    const answer = await api.saveInvoice({ id: edited?.id, project_id, ...amounts, ...started });
    if (edited?.tax_amount === 0) expect(rowById('invoices', edited.id)!.tax_amount, 'tax of a bill without tax').toBe(0);
    return answer;
  }

  // The names appear in the failure message and in the final list of steps that did not succeed.
  // Arguments are drawn inside the functions, so a step picks its rows from the books as they are
  // when it runs.
  return {
    'raise a change order': () =>
      api.saveChangeOrder({ project_id, scope: pick(SCOPES), status: pick(['pending', 'Approved']), ...changeOrder() }),
    'approve it': () => api.wiring.approveChangeOrder(any('change_orders')),
    'change it': () => api.saveChangeOrder({ id: any('change_orders'), ...changeOrder() }),
    'un-approve it': () => api.saveChangeOrder({ id: any('change_orders'), status: 'rejected' }),
    'delete it': () => api.deleteChangeOrder(any('change_orders')),
    transfer: () =>
      api.saveBudgetTransfer({
        project_id,
        from_line_id: any('masterformat_budget'),
        to_line_id: any('masterformat_budget'),
        amount: amount(15_000),
        reason: 'Rebalance',
        transfer_date: date(),
      }),
    reverse: () => api.saveBudgetTransfer({ project_id, reverses_id: any('budget_transfers'), reason: 'Undo' }),
    claim: () => claim(),
    'correct a claim': () => claim(rowById('progress_claims', any('progress_claims'))),
    pay: () => pay(),
    'move or correct a payment': () => pay(rowById('payments', any('payments'))),
    'delete a payment': () => api.deletePayment(any('payments')),
    credit() {
      const { link, id } = document();
      const kind = link === 'claim_id' ? 'owner_credit' : 'vendor_credit';
      // The second choice credits exactly what is owed, which settles the document without a
      // payment.
      const credited = pick([{ amount: amount(2000), tax_amount: amount(200) }, { amount: owingOn(link, id) ?? 0 }]);
      return api.saveCreditNote({ project_id, kind, [link]: id, ...credited, note_date: date() });
    },
    'delete a credit': () => api.deleteCreditNote(any('credit_notes')),
    'correct a status'() {
      const { link, id } = document();
      // Noted before the save and kept for the rest of the run, even if the save is refused.
      markedByHand[link].add(id);
      return link === 'claim_id'
        ? api.saveProgressClaim({ id, status: pick(['draft', 'submitted', 'approved', 'paid', 'disputed']) })
        : api.saveInvoice({ id, status: pick(['pending', 'approved', 'paid', 'disputed']) });
    },
    'type a bill': () => typeBill(),
    'correct a bill': () => typeBill(rowById('invoices', any('invoices'))),
    'delete a bill': () => api.deleteInvoice(any('invoices')),
    'release holdback': () => api.saveHoldbackRelease({ project_id, amount: amount(900), tax_amount: amount(90), release_date: date() }),
    order() {
      // The random number doubles as description, so a typed bill that repeats it points to this
      // order alone.
      const po_number = `PO-${random()}`;
      const amounts = { amount: amount(4000), tax_amount: amount(500) };
      return api.savePurchaseOrder({ project_id, po_number, description: po_number, vendor_id: VENDOR, ...amounts, status: 'issued' });
    },
    receive: () => api.wiring.receivePO(any('purchase_orders'), { amount: amount(2500) }),
    'mark an order received': () => api.savePurchaseOrder({ id: any('purchase_orders'), status: 'received' }),
    bill: () => api.wiring.apFromPO(any('purchase_orders')),
    'close the books': () => api.setBooksLock(pick([addDaysIso(date(), -1)!, addDaysIso(date(), -30)!, todayIso(), ''])),
  };
}

/** Every line shows as billed before what the earlier claims, drafts included, bill on it. */
function expectBilledBefore(): void {
  const claims = rows<{ lines: string }>('select sov_snapshot_json as lines from progress_claims order by id');
  const all = claims.map(({ lines }) => JSON.parse(lines) as SovLine[]);
  const schedule = rows<SovLine>('select * from schedule_of_values');
  // Keyed by change order where a line has one, otherwise by scope.
  const billed = new Map<unknown, number>();
  for (const [index, lines] of all.entries()) {
    // The schedule is checked along with the last claim, before that claim is added to `billed`.
    // If two claims bill 100 and then 250 on Concrete, the second claim and the schedule must both
    // show 100, not 350. Without claims nothing is checked.
    for (const line of index === all.length - 1 ? [...lines, ...schedule] : lines) {
      expect(line.prev_billed ?? 0, `billed before on ${line.description}`).toBeCloseTo(billed.get(line.co_id ?? line.scope) ?? 0, 2);
    }
    for (const { co_id, scope, this_period } of lines) billed.set(co_id ?? scope, (billed.get(co_id ?? scope) ?? 0) + this_period!);
  }
}

function expectSoundBank(): void {
  const lines = buildProjectLedger({
    apInvoices: rows('select * from invoices'),
    arClaims: rows('select * from progress_claims'),
    holdbackReleases: rows('select * from holdback_releases'),
    payments: rows('select * from payments'),
    creditNotes: rows('select * from credit_notes'),
  });
  const bank = sumOf(
    lines.filter(({ account }) => account === 'Bank'),
    line => line.debit - line.credit,
  );
  const released = value<number>('select total(amount + tax_amount) from holdback_releases')!;
  // Money comes in from releases and claims and goes out for bills.
  expect(bank, 'the bank account').toBeCloseTo(released + value<number>(movedSql('claim_id'))! - value<number>(movedSql('invoice_id'))!, 2);
  // A deleted document must not leave payments or credit notes that point to it.
  for (const table of ['payments', 'credit_notes'])
    for (const [link, document] of Object.entries(DOCUMENTS))
      expect(
        rows(`select * from ${table} where ${link} > 0 and ${link} not in (select id from ${document.table})`),
        'entries without document',
      ).toEqual([]);
}

function expectSoundBooks(markedByHand: Record<Link, Set<number>>): void {
  expectSoundBank();
  expectBilledBefore();
  // Only change order lines add to the contract: the lines seeded by scope have no `co_id` and are
  // left out.
  expect(books.contractValue()).toBeCloseTo(STARTING_AMOUNT + total('scheduled_value) from schedule_of_values where co_id'), 2);
  // Addition and Deduction set the sign whatever was typed; other types keep it. A Deduction typed
  // as 300 needs -300 on the schedule and 300 in the journal.
  const signed = `case type when 'Addition' then abs(co_value) when 'Deduction' then -abs(co_value) else co_value end`;
  const posted = `select id from change_orders c where lower(status) = 'approved' and (
    ${signed} <> (select total(scheduled_value) from schedule_of_values where co_id = c.id)
    or abs(co_value) <> (select total(amount) from journal_entries where co_id = c.id))`;
  expect(rows(posted), 'approved change orders that differ from their postings').toEqual([]);
  // What a transfer takes from one line it gives to another, so the adjustments cancel out.
  expect(total('transfer_adj) from masterformat_budget')).toBe(0);
  for (const link of Object.keys(DOCUMENTS) as Link[]) {
    const { table, owing } = DOCUMENTS[link];
    const hasMoney = `exists (select 1 from payments where ${link} = d.id union all select 1 from credit_notes where ${link} = d.id)`;
    // Comparing the two conditions with `<>` finds both errors: paid although money is owed, and
    // settled but not paid. `hasMoney` keeps a document of 0 without entries from counting as
    // settled.
    const unsettled = rows<{ id: number }>(
      `select id from ${table} d where status <> 'draft' and (status = 'paid') <> (${owing} <= 0 and ${hasMoney})`,
    );
    expect(
      unsettled.filter(({ id }) => !markedByHand[link].has(id)),
      'paid means settled',
    ).toEqual([]);
  }
  expect(rows('select po_id from invoices where po_id group by po_id having count(*) > 1'), 'orders with two bills').toEqual([]);
}

/** The orders that were billed by a step although bills typed for them covered what arrived. */
const billedAgain = (lastBill: number) =>
  rows(
    `select o.id from invoices i join purchase_orders o on o.id = i.po_id
     where i.id > ? and min(o.amount, coalesce(nullif(o.received_amount, 0), o.amount))
       <= (select total(amount) from invoices where po_id is null and description = o.description)`,
    lastBill,
  );

test.each([1, 2])('the books stay sound through random steps (seed %d)', async seed => {
  for (const scope of SCOPES) {
    books.add('masterformat_budget', { scope, original_budget: 20_000 });
    books.add('schedule_of_values', { scope, scheduled_value: 20_000 });
  }
  // The same seed gives the same sequence of draws, so an added or removed draw changes all that
  // follows.
  const random = randomNumbers(seed);
  const markedByHand = { claim_id: new Set<number>(), invoice_id: new Set<number>() };
  const steps = Object.entries(stepsFor(random, markedByHand));
  const succeeded = new Set<string>();
  for (let count = 1; count <= STEPS; count++) {
    const [name, step] = steps[Math.floor(random() * steps.length)];
    // Read before the step, which may move the lock itself. Both looks at the closed rows use this
    // date, otherwise they would cover different periods.
    const lock = booksLockedThrough();
    const [closed, before, documents] = [closedRows(lock), everything(), settledDocuments()];
    // Limits `billedAgain` to bills that this step created; a bill typed after the draft is
    // allowed.
    const lastBill = value<number>('select coalesce(max(id), 0) from invoices')!;
    try {
      if ((await step()).success) succeeded.add(name);
      else expect(everything(), 'a refusal leaves nothing behind').toEqual(before);
      expect(closedRows(lock)).toEqual(closed);
      expectSoundBooks(markedByHand);
      expect(billedAgain(lastBill), 'orders billed by hand and by the program').toEqual([]);
      // A status set by hand may be any of those offered, so the transition rule does not apply to
      // that step.
      if (name !== 'correct a status') expectSoundStatuses(documents);
      await expectSoundReturn();
    } catch (error) {
      throw new Error(`After step ${count}, "${name}"`, { cause: error });
    }
  }
  // A step that was refused throughout would have tested nothing but its refusal, so each must
  // succeed at least once per seed.
  expect(steps.map(([name]) => name).filter(name => !succeeded.has(name))).toEqual([]);
});
