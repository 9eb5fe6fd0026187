import type { TableName } from '../../../schema/tables.ts';
import { onNotice } from '../../api.ts';
import { type Events, sendEvent } from './events.ts';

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
