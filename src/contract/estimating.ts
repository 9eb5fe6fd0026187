import type { Row } from '../schema/tables.ts';
import type { StoredEstimate, TreeToSave } from './estimate-tree.ts';
import { type Id, read, records, type Saved, write } from './operation.ts';

type InEstimate = { id: Id; estimate_id: Id };
type Exported = { success: true; data: { filePath: string } } | { success: false; error: string };

type ListedEstimate = Pick<
  Row<'estimates'>,
  | 'id'
  | 'project_id'
  | 'name'
  | 'estimate_number'
  | 'version'
  | 'revision_no'
  | 'status'
  | 'estimate_date'
  | 'expiry_date'
  | 'prepared_by'
  | 'total_amount'
  | 'updated_at'
  | 'created_at'
>;
export type ProjectEstimate = ListedEstimate &
  Pick<
    Row<'estimates'>,
    'status_date' | 'overhead_pct' | 'profit_pct' | 'contingency_pct' | 'oh_mode' | 'include_tax' | 'tax_override_pct' | 'province'
  >;

/** The rates that were used for lines of one name and unit in one scope. */
export interface RateHistory {
  scope: string;
  name: string;
  unit: string;
  sampleCount: number;
  projectCount: number;
  meanLabourRate: number;
  meanMaterialRate: number;
  stddevLabourRate: number;
  stddevMaterialRate: number;
  cvLabour: number;
  cvMaterial: number;
  confidence: 'high' | 'medium' | 'low';
}
/** By `rateHistoryKey`. */
export type ProductivityStats = Record<string, RateHistory>;

/** One assembly of an earlier bid, with its cost per unit. */
export interface ComparableBid {
  estId: Id;
  projectName: string;
  estimateName: string;
  estNumber: string | null;
  status: string | null;
  date: string | null;
  total: number;
  qty: number;
  rate: number;
}
/** Without samples there are no statistics. */
export type ComparableBidsCohort = { count: number; samples: ComparableBid[]; unit?: string } & Partial<
  Record<'mean' | 'median' | 'p25' | 'p75' | 'min' | 'max', number>
>;

export type BuyoutSub = Pick<Row<'subcontractors'>, 'id' | 'contract_value' | 'revised_contract'> & {
  vendor_name: string | null;
  division: string | null;
  billed?: number | null;
  paid?: number | null;
} & Partial<Pick<Row<'subcontractors'>, 'status' | 'wsib_expiry' | 'insurance_expiry' | 'lien_waiver_status'>>;

export interface BuyoutRow {
  tradeId: Id | null;
  tradeName: string;
  budget: number;
  committed: number;
  variance: number;
  variancePct: number;
  subCount: number;
  subs: BuyoutSub[];
  status: 'open' | 'awarded' | 'partial' | 'unmatched';
}

interface BuyoutStatus {
  rows: BuyoutRow[];
  summary: Record<
    'totalBudget' | 'totalCommitted' | 'variance' | 'variancePct' | 'tradesOpen' | 'tradesAwarded' | 'tradesPartial',
    number
  > | null;
  estimateId?: Id | null;
}

/** A typed contract value that the first price of a project's first estimate has replaced. */
export interface ReplacedContract {
  before: number;
  after: number;
}

export const estimating = {
  getNextEstimateNumber: read<() => { number: string }>(),
  listEstimates: read<(project: Id) => ProjectEstimate[]>(),
  getEstimate: read<(id: Id) => StoredEstimate | null>(),
  saveEstimate: write<(estimate: Saved<'estimates'> & { _changed_by?: string; _change_reason?: string }) => { id: Id }>(),
  deleteEstimate: write<(id: Id) => { id: Id }>(),
  cloneEstimate: write<(id: Id) => { id: Id; name: string } | undefined>(),
  createRevision: write<(id: Id) => { id: Id; name: string; version: string; revision_no: number } | undefined>(),
  saveEstimateTree: write<(tree: TreeToSave) => { id: Id; replacedContract?: ReplacedContract }>(),

  listEstimateTradeNames: read<() => string[]>(),
  matchLibraryRates:
    read<
      (estimate: Id) => {
        component_id: Id;
        name: string;
        trade_name: string;
        library_labour_rate: number;
        library_material_rate: number;
      }[]
    >(),
  getComparableBids:
    read<(like: { tradeName: string; unit?: string; excludeEstimateId?: Id | null; limit?: number }) => ComparableBidsCohort>(),
  getProductivityStats: read<(options?: { scope?: string | null }) => ProductivityStats>(),

  exportPdf: read.bare<(document: { html: string; filename?: string; landscape?: boolean }) => Exported>({
    channel: 'estimate:export-pdf',
  }),
  exportPdfBuffer: read.bare<(document: { html: string }) => { success: true; data: number[] } | { success: false; error: string }>({
    channel: 'estimate:export-pdf-buffer',
  }),
  saveExcel: read.bare<(workbook: { buffer: Uint8Array | number[]; filename?: string }) => Exported>({
    channel: 'estimate:save-excel',
  }),
  emailBid: write.bare<
    (bid: {
      to: string;
      subject: string;
      body: string;
      pdfBuffer?: Uint8Array | number[];
      filename?: string;
    }) => { success: true } | { success: false; error: string }
  >({ channel: 'estimate:email-bid' }),
  convertEstimateToContract: write<
    (contract: { estimateId: Id; contractDate?: string; contractAmount?: number }) => {
      estimateId: Id;
      projectId: Id;
      contractDate: string;
      contractAmount: number;
    }
  >({ channel: 'db:convert-to-contract' }),
  pushEstimateToProcurement: write<(items: { estimate_id: Id; project_id: Id; component_ids: Id[] }) => { inserted: number }>(),
  getBuyoutStatus: read<(project: Id) => BuyoutStatus>(),

  // No screen calls these.
  listAllEstimates: read<() => (ListedEstimate & { project_name: string | null; project_code: string | null })[]>(),
  saveEstimateTotal: write<(estimate: { id: Id; total: number }) => { id: Id }>(),
  saveTrade: write<(trade: Saved<'estimate_trades'>) => { id: Id }>(),
  deleteTrade: write<(trade: InEstimate) => { id: Id }>(),
  saveAssembly: write<(assembly: Saved<'estimate_assemblies'>) => { id: Id }>(),
  deleteAssembly: write<(assembly: InEstimate) => { id: Id }>(),
  saveComponent: write<(component: Saved<'estimate_components'>) => { id: Id }>(),
  deleteComponent: write<(component: InEstimate) => { id: Id }>(),
  saveComponentsBatch: write<(components: Saved<'estimate_components'>[]) => { ok: true; count: number }>(),
  saveOhComponent: write<(component: Saved<'estimate_oh_components'>) => { id: Id }>(),
  deleteOhComponent: write<(component: InEstimate) => { id: Id }>(),
  listEstimateRevisions: read<(estimate: Id) => Omit<Row<'estimate_revisions'>, 'snapshot_json'>[]>(),
  getEstimateRevision: read<(id: Id) => Row<'estimate_revisions'> | undefined>(),
  ...records('estimate_revisions', { save: 'saveEstimateRevision', remove: 'deleteEstimateRevision' }),
  getEstimateAuditLog: read<(estimate: Id) => Omit<Row<'estimate_audit_log'>, 'estimate_id'>[]>(),
  importTakeoffTrade:
    write<
      (takeoff: {
        estimateId: Id;
        trade: Saved<'estimate_trades'>;
        assembly: Saved<'estimate_assemblies'>;
        components: (Saved<'estimate_components'> & { unit_cost?: number; unit_price?: number })[];
      }) => { trade_id: Id; assembly_id: Id; components: number }
    >(),
  saveProjectEstimate: write<(estimate: Saved<'project_estimates'>) => { id: Id }>(),
  /** Rows of `estimates` in the form of snapshots: their ids are not for the two operations below. */
  getProjectEstimates: read<(project: Id) => Omit<Row<'project_estimates'>, 'rows_json' | 'scope_equipment_json'>[]>(),
  getProjectEstimate: read<(id: Id) => Row<'project_estimates'> | undefined>(),
  ...records('project_estimates', { remove: 'deleteProjectEstimate' }),
};
