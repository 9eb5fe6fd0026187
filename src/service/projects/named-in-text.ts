import type { TableName } from '../../schema/tables.ts';
import { type NewIds, newIdOf, type ProjectRows, renamed, type StoredRow } from './new-ids.ts';

type Translate = (text: string) => string;

/** The tables that the ids in a ledger key refer to, by key prefix: "ap-pay-<bill>-<payment>-<leg>". */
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

/** Maps a JSON array; invalid JSON is left unchanged. */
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

/** Text columns with embedded row ids, which must be remapped in a copy. */
export function textsThatNameRows(copied: ProjectRows, ids: NewIds): TextsThatNameRows {
  const wbsCodes = new Set(copied.schedule_tasks?.map(task => task.wbs));
  return {
    // A task refers to its predecessor by WBS code, or by id if that task has no code.
    schedule_tasks: { predecessor: text => (wbsCodes.has(text) ? text : String(newIdOf(ids, 'schedule_tasks', text) ?? text)) },
    bank_reconciliations: { cleared_items: eachOf(item => ({ ...item, key: ledgerKey(String(item.key), ids) })) },
    progress_claims: { sov_snapshot_json: eachOf(line => renamed('schedule_of_values', line, ids)) },
  };
}
