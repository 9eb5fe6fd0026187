import type { ClearedItem } from '../../contract/accounting.ts';
import { roundCents } from '../values/money.ts';
import { num, safeJsonParse, sumOf } from '../values/values.ts';
import { isBankLine, type LedgerLine } from './ledger.ts';

/** A cash line of the ledger: positive for a deposit, negative for a payment. Its key is stable while its record exists. */
export type BankLine = ClearedItem;

interface StoredReconciliation {
  id: number;
  status: string;
  statement_date: string;
  statement_balance: number;
  cleared_items: string;
}

const inTextOrder = (a: string, b: string) => Number(a > b) - Number(a < b);
const total = (lines: readonly BankLine[]) => roundCents(sumOf(lines, line => line.amount));

export const bankLedgerLines = (ledger: readonly LedgerLine[]): BankLine[] =>
  ledger
    .filter(isBankLine)
    .map(line => ({
      key: line.id,
      date: line.entry_date.slice(0, 10),
      description: line.description,
      amount: roundCents(line.debit - line.credit),
    }))
    .filter(line => line.amount !== 0)
    .sort((a, b) => inTextOrder(a.date, b.date) || inTextOrder(a.key, b.key));

export function clearedItems(reconciliation: Pick<StoredReconciliation, 'cleared_items'>): ClearedItem[] {
  const items = safeJsonParse<unknown>(reconciliation.cleared_items);
  return Array.isArray(items) ? items : [];
}

/** Oldest first. */
export const completedReconciliations = <Stored extends StoredReconciliation>(all: readonly Stored[]): Stored[] =>
  all.filter(({ status }) => status === 'completed').sort((a, b) => inTextOrder(a.statement_date, b.statement_date) || a.id - b.id);

/** The cash lines up to the statement date; all of them without a date. */
export function statementPeriod(lines: readonly BankLine[], completed: readonly StoredReconciliation[], date: string) {
  const clearedBefore = new Set(completed.flatMap(clearedItems).map(item => item.key));
  const upToDate = date ? lines.filter(line => line.date <= date) : lines;
  const previous = completed.at(-1);
  const isTooEarly = previous && date && date <= previous.statement_date;
  return {
    previous,
    candidates: upToDate.filter(line => !clearedBefore.has(line.key)),
    bookBalance: total(upToDate),
    dateError: isTooEarly ? `Statement date must be after the last reconciliation (${previous.statement_date})` : undefined,
  };
}

/** The statement balance less the opening balance and the cleared items. Under half a cent counts as balanced. */
export function bankRecDifference(opening: number, items: readonly { amount?: unknown }[], statement: number): number {
  const cleared = roundCents(sumOf(items, item => num(item.amount)));
  return roundCents(roundCents(statement) - roundCents(opening) - cleared);
}

export interface StatementEntry {
  ending: number | null;
  /** Counts only for a project's first reconciliation. */
  opening: number | null;
  ticked: ReadonlySet<string>;
}

/** Compares the ticked lines with the statement. Ticks on lines that are not candidates are ignored. */
export function computeReconciliation({ previous, candidates }: ReturnType<typeof statementPeriod>, entry: StatementEntry) {
  const opening = roundCents(previous ? previous.statement_balance : entry.opening);
  const cleared: BankLine[] = [];
  const open = { deposits: 0, payments: 0 };
  for (const line of candidates) {
    if (entry.ticked.has(line.key)) cleared.push(line);
    else open[line.amount > 0 ? 'deposits' : 'payments'] += Math.abs(line.amount);
  }
  const clearedTotal = total(cleared);
  const difference = bankRecDifference(opening, cleared, entry.ending ?? 0);
  return {
    opening,
    cleared,
    clearedTotal,
    clearedBalance: roundCents(opening + clearedTotal),
    difference,
    balanced: entry.ending !== null && difference === 0,
    openDeposits: roundCents(open.deposits),
    openPayments: roundCents(open.payments),
  };
}

/** The cleared items whose amount in the books is no longer the reconciled one. `now` is missing when the line is gone. */
export function reconciledItemChanges(lines: readonly BankLine[], completed: readonly StoredReconciliation[]) {
  const amounts = new Map(lines.map(line => [line.key, line.amount]));
  return completed.flatMap(reconciliation =>
    clearedItems(reconciliation)
      .filter(item => amounts.get(item.key) !== roundCents(item.amount))
      .map(({ key, description, amount }) => ({
        rec_date: reconciliation.statement_date,
        key,
        description,
        was: amount,
        now: amounts.get(key),
      })),
  );
}
