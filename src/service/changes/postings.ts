import type { ChangeOrderPosting, ChangeOrderReversal } from '../../contract/changes.ts';
import type { Id } from '../../contract/operation.ts';
import { coPostings, coReference, coValue } from '../../rules/changes/change-orders.ts';
import { todayIso } from '../../rules/values/dates.ts';
import { roundCents } from '../../rules/values/money.ts';
import { num } from '../../rules/values/values.ts';
import type { Row } from '../../schema/tables.ts';
import { changeOrderLinesTotal } from '../billing/contract-value.ts';
import { scheduleOf } from '../billing/schedule-of-values.ts';
import { assertDeletesOpen } from '../core/books-lock.ts';
import { existing, rows, run } from '../core/database.ts';
import { insertRow, updateRow } from '../core/writer.ts';

/**
 * What an approved change order has put into the books: its value in the contract, a line in the schedule of values and
 * a memo in the journal. Memos move no money, so closed books do not guard them. Callers hold the transaction.
 */

type ChangeOrder = Row<'change_orders'>;
type Line = Row<'schedule_of_values'>;

/** Rows from before the link put the prefix before any number, also one that had it: "CO-CO-004". */
const formerReference = ({ co_number, id }: ChangeOrder) => `CO-${co_number || id}`;

/** The rows that carry the change order's id; failing those, rows from before the link that carry its reference. */
function postedRows<Posted extends { co_id: Id | null }>(table: string, hasReference: string, changeOrder: ChangeOrder): Posted[] {
  const found = rows<Posted>(
    `select * from ${table} where project_id = @project and (co_id = @id or (co_id is null and ${hasReference})) order by id`,
    { project: changeOrder.project_id, id: changeOrder.id, reference: formerReference(changeOrder) },
  );
  const linked = found.filter(posted => posted.co_id);
  return linked.length > 0 ? linked : found;
}

const linesOf = (changeOrder: ChangeOrder) =>
  postedRows<Line>('schedule_of_values', `instr(lower(description), lower(@reference) || ':') = 1`, changeOrder);

export const memosOf = (changeOrder: ChangeOrder) =>
  postedRows<Row<'journal_entries'>>('journal_entries', 'reference = @reference', changeOrder);

export const isBilled = (line: Line): boolean =>
  [line.previous_billings, line.current_billing, line.total_completed, line.prev_billed, line.this_period].some(
    billed => num(billed) !== 0,
  );

/** On a project without a price, the contract value is only the earlier change orders: they must not become its baseline. */
function recordBaseline({ id, contract_value, contract_baseline_amount }: Row<'projects'>): void {
  const changes = contract_baseline_amount === null ? 0 : changeOrderLinesTotal(scheduleOf(id));
  updateRow('projects', id, { contract_baseline_amount: roundCents(num(contract_value) - changes) });
}

function addToContract(project: Id | null, amount: number): void {
  run(
    'update projects set contract_value = round(coalesce(contract_value, 0) + ?, 2), updated_at = ? where id = ?',
    amount,
    new Date().toISOString(),
    project,
  );
}

/** Changes a posted line's value and adjusts the contract. Returns the difference. */
function revalueLine(line: Line, value: number): number {
  const difference = roundCents(value - num(line.scheduled_value));
  if (difference === 0) return 0;
  updateRow('schedule_of_values', line.id, {
    scheduled_value: value,
    balance_to_finish: roundCents(num(line.balance_to_finish) + difference),
  });
  addToContract(line.project_id, difference);
  return difference;
}

/** The line makes approval idempotent: if it exists, a second approval adds nothing. */
export function postApproval(changeOrder: ChangeOrder): ChangeOrderPosting {
  const project = existing('projects', changeOrder.project_id, 'A change order needs a project to be approved');
  const date = changeOrder.approved_date || todayIso();
  const { value, line, memo } = coPostings(changeOrder, date);
  const [posted] = linesOf(changeOrder);
  const contract_before = num(project.contract_value);
  let added = 0;
  if (posted?.co_id) {
    // A billed line outlived an earlier approval, and the value may have been changed since.
    added = revalueLine(posted, value);
  } else if (!posted && line) {
    if (!num(project.contract_baseline_amount)) recordBaseline(project);
    insertRow('schedule_of_values', { ...line, project_id: project.id });
    addToContract(project.id, value);
    added = value;
  }
  const contract_after = roundCents(contract_before + added);
  updateRow('change_orders', changeOrder.id, {
    approved_date: date,
    submitted_date: changeOrder.submitted_date || date,
    contract_price_before: num(changeOrder.contract_price_before) || contract_before,
    contract_price_after: num(changeOrder.contract_price_after) || contract_after,
  });

  const result = { je: 0, ce: 0, sov: !posted && line ? 1 : 0, contract_before, contract_after };
  if (!memo) return result;
  if (memosOf(changeOrder).length > 0) return { ...result, skipped: 'already posted' };
  insertRow('journal_entries', { ...memo, project_id: project.id });
  return { ...result, je: 1 };
}

/** Keeps the postings in step with a change order that stays approved while its value, type, number, description or division is edited. */
export function movePostings(previous: ChangeOrder, changeOrder: ChangeOrder): void {
  const { value, line, memo } = coPostings(changeOrder, todayIso());
  const isRevalued = value !== coValue(previous);
  const isRenamed = changeOrder.co_number !== previous.co_number || changeOrder.description !== previous.description;
  const isMoved = changeOrder.division_id !== previous.division_id;
  if (!isRevalued && !isRenamed && !isMoved) return;

  const [postedMemo] = memosOf(previous);
  if (postedMemo && memo) updateRow('journal_entries', postedMemo.id, { ...memo, entry_date: postedMemo.entry_date });
  else if (postedMemo) run('delete from journal_entries where id = ?', postedMemo.id);
  else if (memo && isRevalued) insertRow('journal_entries', { ...memo, project_id: changeOrder.project_id });

  const [posted] = linesOf(previous);
  if (!posted) {
    if (isRevalued) postApproval({ ...changeOrder, contract_price_before: null, contract_price_after: null });
    return;
  }
  updateRow('schedule_of_values', posted.id, {
    co_id: changeOrder.id,
    ...(isRenamed && line && { description: line.description }),
    ...(isMoved && { division_id: changeOrder.division_id || null }),
  });
  if (!isRevalued) return;
  revalueLine(posted, value);
  updateRow('change_orders', changeOrder.id, { contract_price_after: roundCents(num(changeOrder.contract_price_before) + value) });
}

/** A line that has been billed stays, and so does its share of the contract value. */
export function reversePostings(changeOrder: ChangeOrder): ChangeOrderReversal {
  // Older versions also charged the change order as a cost. That is money, which closed books do guard.
  const charged = `project_id = ? and lower(category) = 'change order' and instr(description, ?) = 1`;
  const chargedValues = [changeOrder.project_id, `CO #${changeOrder.co_number || '—'} — `];
  assertDeletesOpen('cost_entries', charged, ...chargedValues);
  const ceRemoved = run(`delete from cost_entries where ${charged}`, ...chargedValues).changes;

  const memos = memosOf(changeOrder);
  for (const memo of memos) run('delete from journal_entries where id = ?', memo.id);

  const lines = linesOf(changeOrder);
  const unbilled = lines.filter(line => !isBilled(line));
  for (const line of unbilled) {
    run('delete from schedule_of_values where id = ?', line.id);
    addToContract(changeOrder.project_id, -num(line.scheduled_value));
  }
  return {
    jeRemoved: memos.length,
    ceRemoved,
    sovRemoved: unbilled.length,
    sovKeptBilled: lines.length - unbilled.length,
    reference: coReference(changeOrder),
  };
}
