import type { Row } from '../schema/tables.ts';
import { type Id, records, write } from './operation.ts';

/** Counted by `amount`, else by quantity and unit price. */
export type Delivery = Partial<Omit<Row<'goods_receipts'>, 'id' | 'project_id' | 'po_id' | 'created_at'>>;

/** What carries work from one module to the next: estimate, purchase, receipt, bill, cost, holdback, lien. */
export const wiring = {
  procurementToPO: write<(procurementItem: Id) => { po_id: Id; po_number: string; expected_amount: number }>(),
  receivePO: write<(purchaseOrder: Id, delivery?: Delivery) => { goods_receipt_id: Id; po_id: Id; qty: number; amount: number }>(),
  /** `variance`: the value received less the value expected. */
  apFromPO: write<(purchaseOrder: Id) => { invoice_id: Id; po_id: Id; variance: number }>(),
  consumeMaterial: write<(fieldLog: Id, consumption: unknown) => unknown>({ later: true }),
  reconcileEVM: write<(project: Id) => unknown>({ later: true }),
  ...records('goods_receipts', { list: 'listGoodsReceipts', by: 'po_id', order: '-received_date' }),
  awardEstimate: write<(estimate: Id) => unknown>({ later: true }),
  bidToProject: write<(bid: Id) => unknown>({ later: true }),
  approveChangeOrder: write<(changeOrder: Id) => unknown>({ channel: 'wiring:approve-co', later: true }),
  generateLienWaiver: write<(holdbackRelease: Id, options?: unknown) => unknown>({ later: true }),
  invitePackageBidders: write<(bidPackage: Id, bidders: Id[]) => unknown>({ later: true }),
  syncBidFromSubmissions: write<(bid: Id) => unknown>({ later: true }),
};
