import type { Row } from '../schema/tables.ts';
import { alias, type Id, type Page, read, records, type Saved, write } from './operation.ts';

/** `approved_cos`, `revised_budget`, `committed` and `actual_cost` are computed when it is read. */
export type BudgetLine = Row<'masterformat_budget'>;

/** The actual cost of one scope and division, in the form of an approved cost entry. */
export type LineCost = Pick<Row<'cost_entries'>, 'scope' | 'division_id' | 'status' | 'amount'>;

export interface BudgetWarning {
  code: string;
  label: string;
  pct: number;
  level: 'critical' | 'warning';
}

export interface ScopeCounts {
  budget: number;
  cost_entries: number;
  change_orders: number;
  scope_changes: number;
  invoices: number;
  sov: number;
  total: number;
}

type CostEntryOfProject = Row<'cost_entries'> & {
  project_name: string | null;
  project_status: string | null;
  project_province: string | null;
  project_trade: string | null;
};

export type CashflowType = 'forecast' | 'actual';

/** An actual period with the month's loan draws added to its `net`. A month with draws alone has no id. */
export type ActualCashflow = Omit<Partial<Row<'cashflow_actual'>>, 'id'> & {
  id: Id | null;
  period: string | null;
  net: number | null;
  /** How much of `net` is draws. */
  _draws?: number;
  _includes_draws?: true;
  _from_loan_draws?: true;
};

type CashflowSave = Omit<Saved<'cashflow_forecast'>, 'id'> & {
  id?: Id | null;
  type?: CashflowType;
  /** The list that the edited row was loaded from, since the same id can exist in both. By default `type`. */
  from_type?: CashflowType;
};

/** Earned value as billed so far, worked out at the time of the call. */
interface LiveEarnedValue {
  ev: number;
  ac: number;
  holdbackHeld: number;
  evCollectible: number;
}

export interface CostEntryChanges {
  /** Pass it with the next call, which then answers only what changed since. */
  version: { log: string; position: number };
  /** The ids of all entries written since, and the current rows of those in the project. Missing when the changes are unknown. */
  changes?: { ids: Id[]; entries: Row<'cost_entries'>[] };
}

const entries = {
  getCostEntries: read<(project: Id, page?: Page) => Row<'cost_entries'>[]>(),
};

export const cost = {
  getBudget: read<(project: Id) => BudgetLine[]>(),
  saveBudget: write<(line: Saved<'masterformat_budget'>) => { id: Id }>(),
  saveBudgetBatch: write<(lines: Saved<'masterformat_budget'>[]) => { ok: true; count: number }>(),
  /** `contractValue` is the bid before GST/HST; the project's change-order lines are added to it. */
  pushEstimateToBudget:
    write<
      (push: { projectId: Id; lines: Saved<'masterformat_budget'>[]; contractValue?: number }) => { inserted: number; updated: number }
    >(),
  ...records('masterformat_budget', { remove: 'deleteBudget' }),
  ...records('budget_transfers', { list: 'getBudgetTransfers', by: 'project_id', order: '-transfer_date, -id' }),
  saveBudgetTransfer: write<(transfer: Saved<'budget_transfers'>) => { id: Id }>(),
  countScopeImpact: read<(project: Id, scope: string) => ScopeCounts>(),
  deleteScopeCascade: write<(project: Id, scope: string) => { project_id: Id; scope: string; removed: ScopeCounts }>(),
  renameScopeCascade:
    write<
      (
        project: Id,
        oldScope: string,
        newScope: string,
      ) => { project_id: Id; oldScope: string; newScope: string; renamed: Partial<ScopeCounts> & { total: number } }
    >(),

  ...entries,
  getCostEntryChanges: read<(project: Id, since?: CostEntryChanges['version'] | null) => CostEntryChanges>(),
  addCostEntry: write<(entry: Saved<'cost_entries'>) => { id: Id; budget_warnings: BudgetWarning[] }>(),
  updateCostEntry: write<(id: Id, changes: Saved<'cost_entries'>) => { id: Id; budget_warnings: BudgetWarning[] }>(),
  ...records('cost_entries', { remove: 'deleteCostEntry' }),

  ...records('evm_snapshots', { list: 'getEvmSnapshots', save: 'saveEvmSnapshot', by: 'project_id', order: 'snapshot_date' }),
  getCashflow: read<(project: Id) => { forecast: Row<'cashflow_forecast'>[]; actual: ActualCashflow[] }>(),
  saveCashflow: write<(period: CashflowSave) => { id: Id }>(),
  deleteCashflow: write<(id: Id, type?: CashflowType) => { id: Id }>(),

  // No screen calls these.
  getCostItems: alias('getCostEntries', entries.getCostEntries),
  getAllCostEntries: read<(options?: { limit?: number }) => CostEntryOfProject[]>(),
  getEvmSnapshot: read<(project: Id) => LiveEarnedValue | null>(),
  ...records('scenarios', {
    list: 'getScenarios',
    save: 'saveScenario',
    remove: 'deleteScenario',
    by: 'project_id',
    order: '-created_at',
  }),
};
