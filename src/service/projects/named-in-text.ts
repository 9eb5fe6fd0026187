import { type LinkedTask, predecessorFinder, predecessorNamer } from '../../rules/schedule/critical-path.ts';
import { isNothing } from '../../rules/values/values.ts';
import type { TableName } from '../../schema/tables.ts';
import { type NewIds, newIdOf, type ProjectRows, type StoredRow, withNewIds } from './new-ids.ts';

type Translate = (text: string) => string;

/** The tables that the ids in a ledger key refer to, by key prefix: "ap-pay-<bill>-<payment>-<leg>". */
const LEDGER_KEYS: Record<string, TableName[]> = {
  'ap-pay': ['invoices', 'payments'],
  'pc-pay': ['progress_claims', 'payments'],
  'cn-pay': ['credit_notes'],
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
  const tasks = (copied.schedule_tasks ?? []) as unknown as LinkedTask[];
  const taskCopies = new Map(tasks.map(task => [task, { ...task, id: Number(newIdOf(ids, 'schedule_tasks', task.id)) }]));
  const [predecessorOf, nameOf] = [predecessorFinder(tasks), predecessorNamer([...taskCopies.values()])];
  const draws = copied.loan_draws ?? [];
  const drawNumbers = new Set(draws.map(draw => String(draw.draw_number)));
  const unnumbered = new Set(draws.filter(draw => isNothing(draw.draw_number)).map(draw => String(draw.id)));
  return {
    // Depreciation refers to its asset by id, and so does the entry of a loan draw without a number to its draw.
    journal_entries: {
      reference: text =>
        text.replace(/^(DEPR-\d{4}-\d\d-|DRAW-)(\d+)$/, (reference, kind, old) => {
          // The id of a deleted asset may be another asset's here, so it becomes 0.
          if (kind !== 'DRAW-') return `${kind}${newIdOf(ids, 'assets', old) ?? 0}`;
          return unnumbered.has(old) && !drawNumbers.has(old) ? `${kind}${newIdOf(ids, 'loan_draws', old)}` : reference;
        }),
    },
    // The change order of a client's selection, which would otherwise pass for that of another selection here.
    change_orders: {
      source: text => text.replace(/^selection:(\d+)$/, (_, old) => `selection:${newIdOf(ids, 'client_selections', old) ?? 0}`),
    },
    // A new id can be the WBS code of another task, so the predecessor is named anew.
    schedule_tasks: {
      predecessor: text => {
        const copy = taskCopies.get(predecessorOf(text)!);
        return copy ? nameOf(copy) : text;
      },
    },
    bank_reconciliations: { cleared_items: eachOf(item => ({ ...item, key: ledgerKey(String(item.key), ids) })) },
    progress_claims: { sov_snapshot_json: eachOf(line => withNewIds('schedule_of_values', line, ids)) },
  };
}
