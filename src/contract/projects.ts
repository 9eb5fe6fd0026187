import type { Row } from '../schema/tables.ts';
import { alias, type Id, type Page, read, records, type Saved, write } from './operation.ts';

export type Project = Row<'projects'>;
export type ProjectFields = Saved<'projects'> & { code?: string };

export interface PortfolioRow extends Project {
  budget_total: number;
  budget_spent: number;
  budget_pct: number;
  open_rfis: number;
  open_cos: number;
  open_safety: number;
  last_cost_date: string | null;
}

export interface HealthRating {
  id: Id;
  health: 'on-track' | 'at-risk' | 'critical';
  cpi: number;
  spi: number;
  budgetPct: number;
  overdueRFIs: number;
  overdueTasks: number;
}

export interface HealthScore {
  id: Id;
  name: string;
  health: string | null;
  overall: number;
  scheduleScore: number;
  budgetScore: number;
  safetyScore: number;
  qualityScore: number;
  coScore: number;
  docsScore: number;
}

export interface SearchHit {
  type: 'Project' | 'RFI' | 'Vendor';
  title: string;
  subtitle?: string | null;
  id: Id;
  projectId?: Id;
  module: string;
}

interface OfProject {
  project_id: Id;
  project: string;
}
interface OwnerOwes extends OfProject {
  claim: number | null;
  amount: number;
  due: string;
  days: number;
}

export interface AttentionItems {
  ownerOverdue: OwnerOwes[];
  ownerDueSoon: OwnerOwes[];
  liensExpiring: (OfProject & { claimant: string | null; amount: number; expiry: string; days: number })[];
  holdbackReady: (OfProject & { amount: number; eligibleSince: string })[];
  unbilledCOs: (OfProject & { co: string | null; amount: number; approved: string })[];
  bankRecOverdue: (OfProject & { lastReconciled: string | null; days: number | null })[];
}

/** One month of a trend, oldest first. */
export interface TrendPoint {
  label: string;
  value: number;
}

type Named<T> = T & { project_name: string | null };

/** `total` counts all like it, also those that the list leaves out. */
type Listed<T> = T & { total: number };

/** `owed` is what is left of its total to be paid. */
export type DueBill = Named<Row<'invoices'>> & { owed: number };

export interface DashboardSummary {
  portfolioValue: number;
  activeCount: number;
  totalProjects: number;
  holdbackOutstanding: number;
  arOutstanding: number;
  overdueAP: number;
  openCOs: number;
  openRFIs: number;
  /** The project of the first of them. */
  openCOProject?: Id;
  openRFIProject?: Id;
  holdbackProject?: Id;
  recentClaims: (Named<Row<'progress_claims'>> & { colour_code: string | null })[];
  /** At most ten each. */
  overdueAPList: DueBill[];
  upcomingAP: DueBill[];
  /** All bills that are overdue or due soon. */
  billsDue: { count: number; owed: number };
  /** At most twenty each that expire soon, and twenty that have expired. */
  expiringBonds: Listed<Named<Row<'insurance_bonds'>>>[];
  expiringPermits: Listed<Named<Row<'permits'>>>[];
  expiringVendorIns: Listed<{ id: Id; company_name: string; insurance_expiry: string }>[];
  /** Null when the lists could not be built. */
  attention: AttentionItems | null;
  /** The last six months of all projects but the templates. */
  trend: { revenue: TrendPoint[]; costs: TrendPoint[] };
}

const notifications = {
  getNotifications: read<(project?: Id | null) => Row<'notifications'>[]>(),
  markNotificationRead: write<(id: Id) => { id: Id }>(),
  dismissNotification: write<(id: Id) => { id: Id }>(),
};

export const projects = {
  getDashboardSummary: read<() => DashboardSummary>(),
  /** Unpaid bills of all projects that are overdue or due soon, the earliest first. */
  getBillsDue: read<() => DueBill[]>(),
  getProjects: read<(page?: Page) => Project[]>(),
  getProject: read<(id: Id) => Project | undefined>(),
  createProject: write<(project: ProjectFields) => Project>(),
  importProjectsBatch: write<(projects: ProjectFields[]) => { inserted: number; skipped: number }>(),
  updateProject: write<(id: Id, changes: ProjectFields) => Project>(),
  deleteProject: write<(id: Id) => { id: Id; skippedTables: string[] }>(),
  duplicateProject: write<(id: Id) => Project>({ channel: 'project:duplicate' }),
  seedSampleProject: write<() => { projectId: Id; estimateId: Id; name: string } | { skipped: true; reason: string }>(),
  getNextProjectCode: read<() => { code: string }>(),

  listTemplates: read<() => Row<'project_templates'>[]>({ channel: 'project:list-templates' }),
  saveTemplate: write<(template: { projectId: Id; name?: string; description?: string }) => Row<'project_templates'>>({
    channel: 'project:save-template',
  }),
  deleteTemplate: write<(id: Id) => { id: Id }>({ channel: 'project:delete-template' }),

  ...notifications,
  getAlerts: alias('getNotifications', notifications.getNotifications),

  globalSearch: read<(query: string) => SearchHit[]>({ channel: 'search:global' }),

  // No screen calls these.
  getProjectsCount: read<() => number>(),
  createProjectsBatch: write<(projects: Saved<'projects'>[]) => { ok: true; count: number; ids: Id[] }>(),
  getPortfolioStats: read<() => PortfolioRow[]>({ channel: 'project:portfolio-stats' }),
  computeHealth: write<(project: Id) => HealthRating>({ channel: 'project:compute-health' }),
  getHealthScores: read<() => HealthScore[]>(),
  ...records('ai_agent_runs', {
    list: 'getAiAgentRuns',
    save: 'saveAiAgentRun',
    remove: 'deleteAiAgentRun',
    by: 'project_id',
    order: '-run_at',
    limit: 200,
    all: { limit: 200 },
  }),
};
