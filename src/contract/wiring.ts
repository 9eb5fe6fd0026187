import type { Row } from '../schema/tables.ts';
import type { ChangeOrderPosting } from './changes.ts';
import { type Id, records, write } from './operation.ts';

/** Counted by `amount`, else by quantity and unit price. */
type Delivery = Partial<Omit<Row<'goods_receipts'>, 'id' | 'project_id' | 'po_id' | 'created_at'>>;

type Consumption = { project_id: Id } & Partial<
  Pick<Row<'material_consumption'>, 'inventory_item_id' | 'cost_code' | 'qty' | 'unit' | 'unit_cost' | 'notes'>
>;

interface ReconciledEarnedValue {
  snapshot_id: Id;
  bac: number;
  pv: number;
  ev: number;
  ac: number;
  cpi: number | null;
  spi: number | null;
  cv: number;
  sv: number;
  eac: number;
  vac: number;
  /** A fraction. */
  pct_complete: number;
  budget_lines: number;
}

export interface LienWaiverOptions {
  /** The table that the release's id belongs to; by default `holdback_releases`. */
  table?: 'holdback_releases' | 'lien_holdback_releases';
  claimant_name?: string;
  waiver_type?: string;
  payer_name?: string;
  invoice_number?: string;
}

interface SyncedQuotes {
  bid_id: Id;
  submissions_count: number;
  bidders_count: number;
  lowest_vendor: string | null;
  lowest_amount: number;
}

/** What carries work from one module to the next: estimate, purchase, receipt, bill, cost, holdback, lien. */
export const wiring = {
  procurementToPO: write<(procurementItem: Id) => { po_id: Id; po_number: string; expected_amount: number }>(),
  receivePO: write<(purchaseOrder: Id, delivery?: Delivery) => { goods_receipt_id: Id; po_id: Id; qty: number; amount: number }>(),
  /** `variance`: the value received less the value expected. `billedBefore`: what other bills of the vendor cover of the order. */
  apFromPO: write<(purchaseOrder: Id) => { invoice_id: Id; po_id: Id; variance: number; billedBefore?: number }>(),
  reconcileEVM: write<(project: Id) => ReconciledEarnedValue>(),
  awardEstimate: write<(estimate: Id) => { project_id: Id; estimate_id: Id; sov_rows: number; total: number }>(),
  bidToProject: write<(bid: Id) => { project_id: Id; bid_id: Id; contract_value: number }>(),
  approveChangeOrder: write<(changeOrder: Id) => { co_id: Id; project_id: Id | null; co_value: number } & ChangeOrderPosting>({
    channel: 'wiring:approve-co',
  }),
  generateLienWaiver: write<(holdbackRelease: Id, options?: LienWaiverOptions) => { lien_waiver_id: Id; holdback_release_id: Id }>(),
  invitePackageBidders: write<(bidPackage: Id, bidders: Id[]) => { invited: number; skipped: number; package_id: Id }>(),
  syncBidFromSubmissions: write<(bid: Id) => SyncedQuotes>(),

  // No screen calls these.
  consumeMaterial: write<(fieldLog: Id | null, consumption: Consumption) => { material_consumption_id: Id; amount: number }>(),
  ...records('goods_receipts', { list: 'listGoodsReceipts', by: 'po_id', order: '-received_date' }),
};
