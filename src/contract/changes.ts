import type { Row } from '../schema/tables.ts';
import { type Id, read, records, type Saved, write } from './operation.ts';

/** What an approval wrote: `je` journal entries, `ce` cost entries (never any), `sov` lines of the schedule of values. */
export interface ChangeOrderPosting {
  je: number;
  ce: number;
  sov: number;
  contract_before: number;
  contract_after: number;
  skipped?: 'already posted';
}

/** What was taken back. A line that has been billed stays, and with it its share of the contract value. */
export interface ChangeOrderReversal {
  jeRemoved: number;
  ceRemoved: number;
  sovRemoved: number;
  sovKeptBilled: number;
  reference: string;
}

export const changes = {
  ...records('change_orders', { list: 'getChangeOrders', by: 'project_id', order: 'co_number' }),
  saveChangeOrder:
    write<(changeOrder: Saved<'change_orders'>) => { id: Id; posted?: ChangeOrderPosting; reverted?: ChangeOrderReversal }>(),
  deleteChangeOrder: write<(id: Id) => { id: Id; jeRemoved: number; ceRemoved: number } & Partial<ChangeOrderReversal>>(),
  createCoFromEstimate:
    write<
      (changeOrder: {
        project_id: Id;
        estimate_id: Id;
        name?: string;
        description?: string;
        co_value: number;
        contract_price_before?: number;
      }) => { id: Id; co_number: string }
    >(),

  // No screen calls these.
  getAllChangeOrders: read<() => (Row<'change_orders'> & { project_name: string | null })[]>(),
  revertChangeOrderImpact:
    write<(changeOrder: { project_id: Id; id: Id }) => ({ success: true } & ChangeOrderReversal) | { success: false; error: string }>(),
  ...records('scope_changes', {
    list: 'getScopeChanges',
    save: 'saveScopeChange',
    remove: 'deleteScopeChange',
    by: 'project_id',
    order: '-identified_date',
  }),
};
