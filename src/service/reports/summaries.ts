import type { Handlers, Id } from '../../contract/operation.ts';
import type { FinancialAggregates, ProjectInHand, reports } from '../../contract/reports.ts';
import { daysBetween, todayIso } from '../../rules/values/dates.ts';
import { roundCents } from '../../rules/values/money.ts';
import { SQL_CO_APPROVED, SQL_CO_SIGNED, SQL_COST_ACTUAL } from '../../rules/values/statuses.ts';
import { num } from '../../rules/values/values.ts';
import type { Row, TableName } from '../../schema/tables.ts';
import { billingPosition } from '../billing/position.ts';
import { rowById, rows, value } from '../core/database.ts';
import { inTimeSlices } from '../core/time-slices.ts';
import { actualCostOf, INDEXED_ACTUAL_COSTS, progressOf } from '../cost/budget.ts';

/** Each query returns figures for every project that has matching rows. */
const AGGREGATES = [
  `select project_id, total(original_budget) as original_budget,
     coalesce(total(percent_complete * original_budget) / nullif(total(original_budget), 0), 0) as pct_complete
   from masterformat_budget group by project_id`,
  `select project_id, total(${SQL_CO_SIGNED}) as approved_co_total, count(*) as approved_co_count
   from change_orders where ${SQL_CO_APPROVED} group by project_id`,
];

/** Null without any actual cost. */
const ACTUAL_COST = `select sum(amount) from ${INDEXED_ACTUAL_COSTS} where project_id = ? and ${SQL_COST_ACTUAL}`;

/** A row without a status counts as having the given one. */
const hasStatus = (status: string) => `lower(coalesce(nullif(trim(status), ''), '${status}')) = '${status}'`;

function openItemsOf(project: Id): ProjectInHand['openItems'] {
  const count = (table: TableName, condition: string) =>
    value<number>(`select count(*) from ${table} where project_id = ? and ${condition}`, project)!;
  return {
    openRfis: count('rfis', hasStatus('open')),
    openCos: count('change_orders', `status in ('draft', 'pending', 'submitted', 'review')`),
    openSubmittals: count('submittals', hasStatus('pending')),
    overdueAp: count('invoices', `lower(trim(status)) = 'overdue'`),
  };
}

function scheduleOf({ start_date, end_date }: Row<'projects'>): ProjectInHand['schedule'] {
  const length = daysBetween(start_date, end_date);
  if (length === null) return { daysTotal: null, daysElapsed: null, daysRemaining: null, pctElapsed: null };
  const daysTotal = Math.max(1, length);
  const daysElapsed = Math.max(0, daysBetween(start_date, todayIso())!);
  return {
    daysTotal,
    daysElapsed,
    daysRemaining: daysBetween(todayIso(), end_date),
    pctElapsed: Math.min(100, (daysElapsed / daysTotal) * 100),
  };
}

export const projectSummaries: Handlers<typeof reports> = {
  async getProjectFinancialAggregates() {
    const byProject: Record<Id, FinancialAggregates> = {};
    for (const { project_id, ...figures } of AGGREGATES.flatMap(sql => rows<FinancialAggregates & { project_id: Id | null }>(sql))) {
      if (project_id) byProject[project_id] = { ...byProject[project_id], ...figures };
    }
    for await (const { id } of inTimeSlices(rows<{ id: Id }>('select id from projects'))) {
      const actual_cost = value<number | null>(ACTUAL_COST, id);
      if (actual_cost !== null) byProject[id] = { ...byProject[id], actual_cost };
    }
    return byProject;
  },

  async getProgressOfProjects() {
    const byProject: Record<Id, number> = {};
    const projects = rows<{ project_id: Id }>(
      'select distinct project_id from masterformat_budget where project_id is not null and (percent_complete > 0 or completed_qty > 0)',
    );
    for await (const { project_id } of inTimeSlices(projects)) byProject[project_id] = progressOf(project_id);
    return byProject;
  },

  getProjectInHand(id) {
    const project = rowById('projects', id);
    if (!project) return null;
    const { name, status, start_date, end_date, province, contract_signed_date } = project;
    const { billed, paid, outstanding: holdbackHeld } = billingPosition(id);
    const contractValue = num(project.contract_value);
    const ac = actualCostOf(id);
    const schedule = scheduleOf(project);
    const pv = (Math.max(0, contractValue) * (schedule.pctElapsed ?? 0)) / 100;
    const percentOfContract = (amount: number) => (contractValue ? (amount / contractValue) * 100 : 0);
    return {
      project: {
        id,
        name,
        code: project.project_code,
        client: project.client_name,
        status,
        start_date,
        end_date,
        province,
        sp_date: project.substantial_performance_date,
        contract_signed_date,
      },
      financials: {
        contractValue,
        contractBaseline: num(project.contract_baseline_amount) || contractValue,
        billed,
        paid,
        ac,
        remainingToBill: Math.max(0, roundCents(contractValue - billed)),
        remainingToCollect: Math.max(0, roundCents(billed - paid - holdbackHeld)),
        holdbackHeld,
        pctBilled: percentOfContract(billed),
        pctPaid: percentOfContract(paid),
      },
      evm: { ev: billed, pv, ac, cpi: ac > 0 ? billed / ac : null, spi: pv > 0 ? billed / pv : null },
      schedule,
      openItems: openItemsOf(id),
      topRisks: rows(
        `select description, risk_score, cost_exposure, status from risks where project_id = ? and ${hasStatus('open')} order by risk_score desc limit 3`,
        id,
      ),
      asOf: new Date().toISOString(),
    };
  },

  reportsJobCostSummary: project => ({
    budget: rows('select * from masterformat_budget where project_id = ?', project),
    pos: rows(`select * from purchase_orders where project_id = ? and status <> 'closed'`, project),
    cos: rows(`select * from change_orders where project_id = ? and ${SQL_CO_APPROVED}`, project),
  }),
};
