import type { accounting, ClearedItem } from '../../contract/accounting.ts';
import type { Handlers } from '../../contract/operation.ts';
import { bankRecDifference, clearedItems } from '../../rules/accounting/bank-reconciliation.ts';
import { beginsWithDate } from '../../rules/values/dates.ts';
import { roundCents } from '../../rules/values/money.ts';
import { isNothing, trimmed } from '../../rules/values/values.ts';
import type { Row } from '../../schema/tables.ts';
import { booksLockedThrough } from '../core/books-lock.ts';
import { callerName } from '../core/caller.ts';
import { inTransaction, row, rows, run } from '../core/database.ts';
import { assertValidValues, insertRow } from '../core/writer.ts';
import { existingProject } from '../projects/existing.ts';

type Reconciliation = Row<'bank_reconciliations'>;

const lastCompleted = (project: number) =>
  row<Reconciliation>(
    `select * from bank_reconciliations where project_id = ? and status = 'completed' order by statement_date desc, id desc limit 1`,
    project,
  );

const dropDrafts = (project: number) => run(`delete from bank_reconciliations where project_id = ? and status = 'draft'`, project);

function clearedBefore(project: number): Set<string> {
  const completed = rows<Reconciliation>(`select * from bank_reconciliations where project_id = ? and status = 'completed'`, project);
  return new Set(completed.flatMap(clearedItems).map(({ key }) => key));
}

function sentItems(sent: unknown): ClearedItem[] {
  const items = (Array.isArray(sent) ? sent : []) as Partial<ClearedItem>[];
  return items
    .filter(item => item?.key)
    .map(({ key, date, description, amount }) => ({
      key: String(key),
      date: String(date ?? '').slice(0, 10),
      description: String(description ?? '').slice(0, 300),
      amount: roundCents(amount),
    }));
}

/** Completed reconciliations follow each other: each opens with the balance on which the one before ended. */
export const bankReconciliation: Handlers<typeof accounting, 'saveBankRec' | 'deleteBankRec'> = {
  saveBankRec(request) {
    const project = Number(request.project_id);
    const status = request.status === 'completed' ? 'completed' : 'draft';
    const date = String(request.statement_date ?? '').slice(0, 10);
    const balance = trimmed(request.statement_balance);
    if (!project) throw new Error('Reconciliation needs a project');
    if (!beginsWithDate(date)) throw new Error('Enter the statement date');
    if (!balance || !Number.isFinite(Number(balance))) throw new Error('Enter the statement ending balance');
    assertValidValues('bank_reconciliations', { statement_balance: balance, opening_balance: request.opening_balance });
    existingProject(project);

    return inTransaction(() => {
      const before = lastCompleted(project);
      if (before && date <= before.statement_date) {
        throw new Error(`Statement date must be after the last reconciliation (${before.statement_date})`);
      }
      const items = sentItems(request.cleared_items);
      const cleared = clearedBefore(project);
      if (items.some(({ key }) => cleared.has(key))) {
        throw new Error('Some ticked items were already cleared on an earlier reconciliation — reload and try again');
      }
      if (items.some(item => item.date > date)) throw new Error('Ticked items dated after the statement date');

      const opening_balance = roundCents(before ? before.statement_balance : request.opening_balance);
      const statement_balance = roundCents(balance);
      const difference = bankRecDifference(opening_balance, items, statement_balance);
      const isCompleted = status === 'completed';
      if (isCompleted && Math.abs(difference) >= 0.005) {
        throw new Error(`Not balanced — difference $${difference.toFixed(2)}. Save it as a draft or find the difference first.`);
      }
      dropDrafts(project);
      const { id } = insertRow('bank_reconciliations', {
        project_id: project,
        statement_date: date,
        opening_balance,
        statement_balance,
        cleared_total: roundCents(statement_balance - opening_balance - difference),
        book_balance: isNothing(request.book_balance) ? null : roundCents(request.book_balance),
        cleared_items: JSON.stringify(items),
        status,
        reconciled_by: isCompleted ? callerName() : null,
        completed_at: isCompleted ? new Date().toISOString() : null,
      });
      return { id, status };
    });
  },

  deleteBankRec: request =>
    inTransaction(() => {
      const project = Number(request.project_id);
      const found = row<Reconciliation>('select * from bank_reconciliations where id = ? and project_id = ?', request.id, project);
      if (!found) throw new Error('Reconciliation not found');
      if (found.status === 'completed') {
        if (lastCompleted(project)?.id !== found.id) throw new Error('Only the most recent reconciliation can be undone');
        const lock = booksLockedThrough();
        if (lock && found.statement_date <= lock) {
          throw new Error(`Books are closed through ${lock}. Reopen it in Accounting → Close books to undo this reconciliation.`);
        }
        // A draft's opening balance came from the reconciliation being removed.
        dropDrafts(project);
      }
      run('delete from bank_reconciliations where id = ?', found.id);
      return { deleted: found.id };
    }),
};
