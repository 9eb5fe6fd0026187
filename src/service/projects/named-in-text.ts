import type { TableName } from '../../schema/tables.ts';
import { type NewIds, newIdOf, type ProjectRows, renamed, type StoredRow } from './new-ids.ts';

type Translate = (text: string) => string;

/** The rows behind a line of the project ledger, by the beginning of its key: "ap-pay-<bill>-<payment>-<leg>". */
const LEDGER_KEYS: Record<string, TableName[]> = {
  'ap-pay': ['invoices', 'payments'],
  'pc-pay': ['progress_claims', 'payments'],
  hb: ['holdback_releases'],
  je: ['journal_entries'],
};

function ledgerKey(key: string, ids: NewIds): string {
  const [, kind, numbers] = /^([a-z]+(?:-pay)?)-([\d-]+)$/.exec(key) ?? [];
  const named = kind && LEDGER_KEYS[kind];
  if (!named) return key;
  const parts = numbers!.split('-');
  const leg = parts.pop();
  return [kind, ...parts.map((old, index) => newIdOf(ids, named[index]!, old) ?? old), leg].join('-');
}

/** For lists in JSON; what cannot be read stays as it is. */
const eachOf =
  (change: (line: StoredRow) => StoredRow): Translate =>
  text => {
    try {
      const lines: unknown = JSON.parse(text);
      return Array.isArray(lines) ? JSON.stringify(lines.map(change)) : text;
    } catch {
      return text;
    }
  };

export type TextsThatNameRows = Partial<Record<TableName, Record<string, Translate>>>;

/** Columns whose text names rows inside it. */
export function textsThatNameRows(copied: ProjectRows, ids: NewIds): TextsThatNameRows {
  const wbsCodes = new Set(copied.schedule_tasks?.map(task => task.wbs));
  return {
    // A task names the one before it by WBS code, or by id where that task has no code.
    schedule_tasks: { predecessor: text => (wbsCodes.has(text) ? text : String(newIdOf(ids, 'schedule_tasks', text) ?? text)) },
    bank_reconciliations: { cleared_items: eachOf(item => ({ ...item, key: ledgerKey(String(item.key), ids) })) },
    progress_claims: { sov_snapshot_json: eachOf(line => renamed('schedule_of_values', line, ids)) },
  };
}
