import type { Row } from '../schema/tables.ts';
import type { LineCost } from './cost.ts';
import type { StoredEstimate } from './estimate-tree.ts';
import { type Id, read } from './operation.ts';

/** A project has only the figures for which it has rows. */
export interface FinancialAggregates {
  original_budget?: number;
  /** Weighted by original budget. */
  pct_complete?: number;
  actual_cost?: number;
  approved_co_total?: number;
  approved_co_count?: number;
}

/**
 * The sum of a month's cost entries of one status and category. An entry without a date of its own is dated by its payment.
 * Only depreciation, which is no payment, keeps the vendor by which it is known.
 */
export type MonthCost = Pick<Row<'cost_entries'>, 'status' | 'category' | 'amount'> & { month: string | null; vendor?: string | null };

/** A vendor bill, of any status, that no actual cost entry records. */
export type UncostedBill = Pick<
  Row<'invoices'>,
  'id' | 'invoice_number' | 'vendor_name' | 'invoice_date' | 'paid_date' | 'status' | 'amount' | 'tax_amount' | 'total'
>;

/** What the approved and paid bills of a project come to that no actual cost entry records, as one bill. */
export type UncostedBillSum = Pick<Row<'invoices'>, 'project_id' | 'status' | 'amount'> & { count: number };

/** Every record of the printable project report. */
export interface ReportBundle {
  project: Row<'projects'>;
  /** Without the secret ones. */
  settings: Record<string, string>;
  estimates: Row<'estimates'>[];
  /** The latest that was accepted, else the latest. */
  estimate: StoredEstimate | null;
  /** As stored, not rolled up. */
  budget: Row<'masterformat_budget'>[];
  costEntries: Row<'cost_entries'>[];
  changeOrders: Row<'change_orders'>[];
  scopeChanges: Row<'scope_changes'>[];
  evmSnapshots: Row<'evm_snapshots'>[];
  scheduleTasks: Row<'schedule_tasks'>[];
  rfis: Row<'rfis'>[];
  submittals: Row<'submittals'>[];
  sov: Row<'schedule_of_values'>[];
  invoicesAP: Row<'invoices'>[];
  progressClaims: Row<'progress_claims'>[];
  payments: Row<'payments'>[];
  creditNotes: Row<'credit_notes'>[];
  subs: (Row<'subcontractors'> & { vendor_name: string | null })[];
  pos: Row<'purchase_orders'>[];
  risks: Row<'risks'>[];
  safety: Row<'safety_incidents'>[];
  ncrs: Row<'ncrs'>[];
  deficiencies: Row<'deficiency_items'>[];
  dailyReports: Pick<Row<'daily_reports'>, 'id' | 'report_date' | 'weather'>[];
  meetings: Pick<Row<'meeting_minutes'>, 'id' | 'date' | 'meeting_type' | 'attendees'>[];
  holdback: Row<'holdback_summary'> | null;
  holdbackReleases: Row<'holdback_releases'>[];
  /** The forecast only. */
  cashflow: Row<'cashflow_forecast'>[];
  docs: Pick<Row<'documents'>, 'id' | 'title' | 'category' | 'folder'>[];
  sitePhotos: Pick<Row<'site_photos'>, 'id' | 'photo_path' | 'taken_at' | 'scope' | 'phase' | 'notes'>[];
  sustainability: Row<'sustainability_entries'>[];
  leedCredits: Row<'leed_credits'>[];
  topVendors: { name: string; total: number; rows: number }[];
  weatherDays: Row<'weather_days'>[];
  actualCostsByLine: LineCost[];
  costsByMonth: MonthCost[];
  uncostedBills: UncostedBill[];
  /** The members that could not be read, and are empty for that reason. */
  unread: string[];
}

/** The executive summary of one project. */
export interface ProjectInHand {
  project: Pick<Row<'projects'>, 'id' | 'name' | 'status' | 'start_date' | 'end_date' | 'province' | 'contract_signed_date'> & {
    code: string | null;
    client: string | null;
    sp_date: string | null;
  };
  financials: {
    contractValue: number;
    contractBaseline: number;
    billed: number;
    paid: number;
    ac: number;
    remainingToBill: number;
    remainingToCollect: number;
    holdbackHeld: number;
    pctBilled: number;
    pctPaid: number;
  };
  evm: { ev: number; pv: number; ac: number; cpi: number | null; spi: number | null };
  /** All null when the project lacks a date. */
  schedule: { daysTotal: number | null; daysElapsed: number | null; daysRemaining: number | null; pctElapsed: number | null };
  openItems: { openRfis: number; openCos: number; openSubmittals: number; overdueAp: number };
  topRisks: Pick<Row<'risks'>, 'description' | 'risk_score' | 'cost_exposure' | 'status'>[];
  asOf: string;
}

interface JobCostSummary {
  budget: Row<'masterformat_budget'>[];
  pos: Row<'purchase_orders'>[];
  cos: Row<'change_orders'>[];
}

export const reports = {
  /** By project id. */
  getProjectFinancialAggregates: read<() => Record<Id, FinancialAggregates | undefined>>(),
  /** How much of each project is done, 0 to 1, as Cost Control shows it. */
  getProgressOfProjects: read<() => Record<Id, number | undefined>>(),
  /** All that a report by scope needs of a project's cost entries, however many they are. */
  getActualCostsByLine: read<(project: Id) => LineCost[]>(),
  getCostsByMonth: read<(project: Id) => MonthCost[]>(),
  getUncostedBills: read<(project: Id) => UncostedBill[]>(),
  getUncostedBillSums: read<() => UncostedBillSum[]>(),
  /** With `sumsOnly`, the long lists of cost entries and vendor bills stay empty. */
  getProjectReportBundle: read<(project: Id, options?: { sumsOnly: true }) => ReportBundle | null>(),

  // No screen calls these.
  getProjectInHand: read<(project: Id) => ProjectInHand | null>(),
  reportsJobCostSummary: read<(project: Id) => JobCostSummary>({ channel: 'reports:job-cost-summary' }),
};
