import { type Id, records, write } from './operation.ts';

/** What carries work from one module to the next: estimate, purchase, receipt, bill, cost, holdback, lien. */
export const wiring = {
  procurementToPO: write<(procurementItem: Id) => unknown>({ later: true }),
  receivePO: write<(purchaseOrder: Id, receipt?: unknown) => unknown>({ later: true }),
  apFromPO: write<(purchaseOrder: Id) => unknown>({ later: true }),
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
