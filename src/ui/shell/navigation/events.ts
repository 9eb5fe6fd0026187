import type { Id } from '../../../contract/operation.ts';
import type { TableName } from '../../../schema/tables.ts';
import { onNotice } from '../../api.ts';

/** Without a project, any of them may have changed. */
type Saved = { projectId?: Id };

/** Events between screens. Lists do not need them, since they refetch automatically. */
export interface Events {
  'hbk:project-updated': Saved;
  'hbk:co-saved': Saved;
  'hbk:cost-entry-saved': Saved;
  'hbk:claim-saved': Saved;
  'hbk:invoice-saved': Saved;
  'hbk:budget-pushed': Saved;
  'hbk:estimate-saved': Saved;
  'hbk:my-day-task-saved': undefined;
  'settings:changed': Record<string, unknown>;
}

type Take = (detail: never) => void;
const listeners = new Map<string, Set<Take>>();

/** Subscribes to an event. Returns the unsubscribe function. */
export function onEvent<Name extends keyof Events>(name: Name, listener: (detail: Events[Name]) => void): () => void {
  const set = listeners.get(name) ?? new Set();
  listeners.set(name, set.add(listener as Take));
  return () => void set.delete(listener as Take);
}

/** Calls all listeners synchronously. A failing listener does not stop the others. */
export function sendEvent<Name extends keyof Events>(
  name: Name,
  ...[detail]: undefined extends Events[Name] ? [] : [detail: Events[Name]]
): void {
  for (const listener of [...(listeners.get(name) ?? [])]) {
    try {
      listener(detail as never);
    } catch (error) {
      console.error(`[events] a listener of ${name} failed:`, error);
    }
  }
}

const SENT: Partial<Record<TableName, keyof Events>> = {
  projects: 'hbk:project-updated',
  change_orders: 'hbk:co-saved',
  cost_entries: 'hbk:cost-entry-saved',
  progress_claims: 'hbk:claim-saved',
  invoices: 'hbk:invoice-saved',
  masterformat_budget: 'hbk:budget-pushed',
  estimates: 'hbk:estimate-saved',
};

/** Runs the side effects of a write from any window, other than refetching lists. */
export const followWrites = () =>
  onNotice('data:changed', ({ tables }) => {
    for (const name of new Set(tables.map(table => SENT[table as TableName]))) if (name) sendEvent(name as 'hbk:co-saved', {});
  });
