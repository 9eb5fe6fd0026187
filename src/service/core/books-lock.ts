import { isNothing } from '../../rules/values/values.ts';
import { row, type Value, value } from './database.ts';

/** Money tables under the books lock: the fields that date a row, in order of precedence, and those that a closed period protects. */
export const PERIOD_LOCK: Record<string, { dates: string[]; guarded: string[] }> = {
  progress_claims: {
    dates: ['invoice_date', 'period_end'],
    guarded: ['gross_amount', 'tax_amount', 'holdback_amount', 'net_amount', 'invoice_date', 'period_end'],
  },
  invoices: { dates: ['invoice_date'], guarded: ['amount', 'tax_amount', 'total', 'invoice_date'] },
  payments: { dates: ['payment_date'], guarded: ['amount', 'payment_date', 'claim_id', 'invoice_id'] },
  cost_entries: { dates: ['entry_date'], guarded: ['amount', 'tax_amount', 'entry_date'] },
  journal_entries: { dates: ['entry_date'], guarded: ['amount', 'entry_date', 'debit_account', 'credit_account'] },
  credit_notes: { dates: ['note_date'], guarded: ['amount', 'tax_amount', 'note_date', 'claim_id', 'invoice_id'] },
  holdback_releases: { dates: ['release_date'], guarded: ['amount', 'release_date'] },
  budget_transfers: { dates: ['transfer_date'], guarded: ['amount', 'transfer_date', 'from_line_id', 'to_line_id'] },
};

type Stored = Record<string, unknown>;
const isSet = (cell: unknown) => !isNothing(cell);

/** The date through which the books are closed, or an empty text. */
export function booksLockedThrough(): string {
  try {
    return String(value("select value from app_settings where key = 'books_locked_through'") ?? '').slice(0, 10);
  } catch {
    return '';
  }
}

export const periodLockError = (lock: string) =>
  new Error(`Books are closed through ${lock}. Reopen it in Accounting → Close books to change this.`);

function rowDate(table: string, record: Stored): string {
  const field = PERIOD_LOCK[table]!.dates.find(name => isSet(record[name]));
  return field ? String(record[field]).slice(0, 10) : '';
}

function isEqual(stored: unknown, incoming: unknown): boolean {
  if (!isSet(stored)) return !isSet(incoming);
  const numbers = [stored, incoming].map(cell => (isSet(cell) && String(cell).trim() !== '' ? Number(cell) : Number.NaN));
  if (numbers.every(Number.isFinite)) return Math.abs(numbers[0]! - numbers[1]!) < 0.005;
  return String(stored) === String(incoming ?? '');
}

const storedRow = (table: string, id: unknown) => row<Stored>(`select * from ${table} where id = ?`, id as number);

/** Refuses a save that would change what a closed period holds. */
export function assertPeriodOpen(table: string, record: Stored, id?: unknown): void {
  const covered = PERIOD_LOCK[table];
  const lock = covered && booksLockedThrough();
  if (!covered || !lock) return;
  const stored = isSet(id) ? storedRow(table, id) : undefined;
  if (stored && covered.guarded.every(field => !(field in record) || isEqual(stored[field], record[field]))) return;
  const dates = [stored ? rowDate(table, stored) : '', rowDate(table, { ...stored, ...record })];
  if (dates.some(date => date && date <= lock)) throw periodLockError(lock);
}

export function assertDeleteOpen(table: string, id: unknown): void {
  const lock = table in PERIOD_LOCK && isSet(id) ? booksLockedThrough() : '';
  if (!lock) return;
  const stored = storedRow(table, id);
  const date = stored ? rowDate(table, stored) : '';
  if (date && date <= lock) throw periodLockError(lock);
}

/** Refuses the deletion of all rows that meet an SQL condition when one of them lies in a closed period. */
export function assertDeletesOpen(table: string, condition: string, ...values: Value[]): void {
  const lock = table in PERIOD_LOCK ? booksLockedThrough() : '';
  if (!lock) return;
  const date = `coalesce(${PERIOD_LOCK[table]!.dates.map(field => `nullif(${field}, '')`).join(', ')}, null)`;
  if (value(`select 1 from ${table} where ${condition} and substr(${date}, 1, 10) <= ?`, ...values, lock)) throw periodLockError(lock);
}
