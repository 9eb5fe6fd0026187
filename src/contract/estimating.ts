import type { Row } from '../schema/tables.ts';
import type { StoredEstimate } from './estimate-tree.ts';
import { type Id, read, records, type Saved, write } from './operation.ts';

type InEstimate = { id: Id; estimate_id: Id };
type Exported = { success: true; data: { filePath: string } } | { success: false; error: string };

export const estimating = {
  getNextEstimateNumber: read<() => { number: string }>(),
  listEstimates: read<(project: Id) => unknown[]>({ later: true }),
  listAllEstimates: read<() => unknown[]>({ later: true }),
  getEstimate: read<(id: Id) => StoredEstimate | null>({ later: true }),
  saveEstimate: write<(estimate: Saved<'estimates'> & { _changed_by?: string; _change_reason?: string }) => { id: Id }>({ later: true }),
  deleteEstimate: write<(id: Id) => { id: Id }>({ later: true }),
  cloneEstimate: write<(id: Id) => { id: Id; name: string } | undefined>({ later: true }),
  createRevision: write<(id: Id) => { id: Id; name: string; version: string; revision_no: number } | undefined>({ later: true }),
  saveEstimateTotal: write<(estimate: { id: Id; total: number }) => { id: Id }>({ later: true }),
  saveEstimateTree: write<
    (tree: {
      estimate: Saved<'estimates'>;
      trades: unknown[];
      assemblies: unknown[];
      components: unknown[];
      oh_components: unknown[];
    }) => unknown
  >({ later: true }),
  saveTrade: write<(trade: Saved<'estimate_trades'>) => { id: Id }>({ later: true }),
  deleteTrade: write<(trade: InEstimate) => { id: Id }>({ later: true }),
  saveAssembly: write<(assembly: Saved<'estimate_assemblies'>) => { id: Id }>({ later: true }),
  deleteAssembly: write<(assembly: InEstimate) => { id: Id }>({ later: true }),
  saveComponent: write<(component: Saved<'estimate_components'>) => { id: Id }>({ later: true }),
  deleteComponent: write<(component: InEstimate) => { id: Id }>({ later: true }),
  saveComponentsBatch: write<(components: Saved<'estimate_components'>[]) => { ok: true; count: number }>({ later: true }),
  saveOhComponent: write<(component: Saved<'estimate_oh_components'>) => { id: Id }>({ later: true }),
  deleteOhComponent: write<(component: InEstimate) => { id: Id }>({ later: true }),

  listEstimateRevisions: read<(estimate: Id) => Omit<Row<'estimate_revisions'>, 'snapshot_json'>[]>({ later: true }),
  getEstimateRevision: read<(id: Id) => Row<'estimate_revisions'> | undefined>({ later: true }),
  ...records('estimate_revisions', { save: 'saveEstimateRevision', remove: 'deleteEstimateRevision' }),
  getEstimateAuditLog: read<(estimate: Id) => Omit<Row<'estimate_audit_log'>, 'estimate_id'>[]>({ later: true }),

  listEstimateTradeNames: read<() => string[]>({ later: true }),
  matchLibraryRates: read<
    (estimate: Id) => {
      component_id: Id;
      name: string;
      trade_name: string;
      library_labour_rate: number;
      library_material_rate: number;
    }[]
  >({ later: true }),
  getComparableBids: read<(like: { tradeName: string; unit?: string; excludeEstimateId?: Id; limit?: number }) => unknown>({
    later: true,
  }),
  getProductivityStats: read<(options?: { scope?: string }) => unknown>({ later: true }),
  importTakeoffTrade: write<
    (takeoff: {
      estimateId: Id;
      trade: Saved<'estimate_trades'>;
      assembly: Saved<'estimate_assemblies'>;
      components: Saved<'estimate_components'>[];
    }) => { trade_id: Id; assembly_id: Id; components: number }
  >({ later: true }),

  saveProjectEstimate: write<(estimate: Saved<'project_estimates'>) => { id: Id }>({ later: true }),
  getProjectEstimates: read<(project: Id) => unknown[]>({ later: true }),
  getProjectEstimate: read<(id: Id) => Row<'project_estimates'> | undefined>({ later: true }),
  ...records('project_estimates', { remove: 'deleteProjectEstimate' }),

  exportPdf: read.bare<(document: { html: string; filename?: string }) => Exported>({ channel: 'estimate:export-pdf', later: true }),
  exportPdfBuffer: read.bare<(document: { html: string }) => { success: true; data: number[] } | { success: false; error: string }>({
    channel: 'estimate:export-pdf-buffer',
    later: true,
  }),
  saveExcel: read.bare<(workbook: { buffer: Uint8Array | number[]; filename?: string }) => Exported>({
    channel: 'estimate:save-excel',
    later: true,
  }),
  emailBid: write.bare<
    (bid: {
      to: string;
      subject: string;
      body: string;
      pdfBuffer?: Uint8Array | number[];
      filename?: string;
      smtpConfig?: unknown;
    }) => { success: true } | { success: false; error: string }
  >({ channel: 'estimate:email-bid', later: true }),
  convertEstimateToContract: write<
    (contract: { estimateId: Id; contractDate?: string; contractAmount?: number }) => {
      estimateId: Id;
      projectId: Id;
      contractDate: string;
      contractAmount: number;
    }
  >({ channel: 'db:convert-to-contract', later: true }),
  pushEstimateToProcurement: write<(items: { estimate_id: Id; project_id: Id; component_ids: Id[] }) => unknown>({ later: true }),
};
