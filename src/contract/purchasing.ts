import type { Row } from '../schema/tables.ts';
import { type Id, read, records, type Saved, write } from './operation.ts';

export const purchasing = {
  ...records('procurement_items', {
    list: 'getProcurementItems',
    save: 'saveProcurementItem',
    remove: 'deleteProcurementItem',
    by: 'project_id',
    order: 'required_date',
  }),
  ...records('material_requisitions', {
    list: 'getMaterialRequisitions',
    save: 'saveMaterialRequisition',
    remove: 'deleteMaterialRequisition',
    by: 'project_id',
    order: '-created_at',
  }),
  /** `vendor_name` is the vendor's present name. */
  getPurchaseOrders: read<(project: Id) => Row<'purchase_orders'>[]>(),
  /** Drafts the vendor's bill when it first marks an order as received. `billedBefore`: what other bills of the vendor cover of the order. */
  savePurchaseOrder: write<(order: Saved<'purchase_orders'>) => { id: Id; apDrafted?: true; billedBefore?: number }>(),
  ...records('purchase_orders', { remove: 'deletePurchaseOrder' }),
  threeWayMatch:
    read<
      (project: Id) => {
        pos: Row<'purchase_orders'>[];
        invoices: Row<'invoices'>[];
        payments: Row<'payments'>[];
        creditNotes: Row<'credit_notes'>[];
      }
    >(),

  ...records('inventory_items', {
    list: 'getInventoryItems',
    save: 'saveInventoryItem',
    remove: 'deleteInventoryItem',
    order: 'name',
    parts: { inventory_transactions: 'item_id' },
  }),
  ...records('inventory_transactions', {
    list: 'getInventoryTransactions',
    by: 'item_id',
    order: '-txn_date, -id',
    all: { limit: 500 },
  }),
  /** Moves the item's stock. */
  saveInventoryTransaction: write<(movement: Saved<'inventory_transactions'>) => { id: Id }>(),
};
