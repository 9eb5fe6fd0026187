import type { Row } from '../schema/tables.ts';
import { type Id, read, records, type Saved, write } from './operation.ts';

export const changes = {
  ...records('change_orders', { list: 'getChangeOrders', by: 'project_id', order: 'co_number' }),
  getAllChangeOrders: read<() => (Row<'change_orders'> & { project_name: string | null })[]>({ later: true }),
  saveChangeOrder: write<(changeOrder: Saved<'change_orders'>) => { id: Id }>({ later: true }),
  deleteChangeOrder: write<(id: Id) => { id: Id }>({ later: true }),
  revertChangeOrderImpact: write<(changeOrder: { project_id: Id; id: Id }) => unknown>({ later: true }),
  ...records('scope_changes', {
    list: 'getScopeChanges',
    save: 'saveScopeChange',
    remove: 'deleteScopeChange',
    by: 'project_id',
    order: '-identified_date',
  }),
};
