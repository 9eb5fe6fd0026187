import { type TableName, tables } from '../../schema/tables.ts';

/** Tables whose decimal columns are money. SQLite would store a text there as it is, and every sum would count it as 0. */
const MONEY_TABLES: TableName[] = [
  'masterformat_budget',
  'cost_entries',
  'change_orders',
  'cashflow_forecast',
  'cashflow_actual',
  'progress_claims',
  'schedule_of_values',
  'invoices',
  'payments',
  'credit_notes',
  'holdback_releases',
  'journal_entries',
  'purchase_orders',
  'loan_draws',
];

const amountColumns = new Map(
  MONEY_TABLES.map(table => [
    table,
    Object.entries(tables[table].columns).flatMap(([name, column]) => (column.type === 'REAL' ? [name] : [])),
  ]),
);

/** Refuses a value that is given and is no number. An empty one passes. */
export function assertNumber(value: unknown, field: string): void {
  if (Number.isFinite(Number(value ?? 0))) return;
  throw new Error(`"${String(value).slice(0, 40)}" is not a number (${field.replaceAll('_', ' ')})`);
}

export function assertAmounts(table: TableName, record: Record<string, unknown>): void {
  for (const column of amountColumns.get(table) ?? []) assertNumber(record[column], column);
}
