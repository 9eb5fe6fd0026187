import { approvedCoTotal } from '../changes/change-orders.ts';
import { roundMoney } from '../values/money.ts';
import { isActualCostEntry } from '../values/statuses.ts';
import { isNothing, num, percentShare, type Stored, sumOf } from '../values/values.ts';
import { type BilledClaim, ownerBillings, type SettlementRecords } from './counting.ts';
import type { JobCostRecords } from './job-cost.ts';

export interface ContractFields {
  contract_value?: Stored;
  contract_baseline_amount?: Stored;
}

/**
 * The contract before change orders. Approving one raises the project's contract value and records a baseline, so from
 * then on they are taken out again: a report that adds them itself would count them twice.
 */
export const originalContract = (project: ContractFields, approvedCOs: number): number =>
  roundMoney(num(project.contract_value) - (isNothing(project.contract_baseline_amount) ? 0 : approvedCOs));

export interface WipInputs {
  project: ContractFields;
  approvedCOs: number;
  originalBudget: number;
  costToDate: number;
  /** A fraction. It stands in while there is no cost to measure progress by. */
  reportedProgress: number;
  claims: readonly BilledClaim[];
  settlements: SettlementRecords;
}

/** The work-in-progress schedule by cost-based percentage of completion. Change orders enter contract and cost alike. */
export function wip({ project, approvedCOs, originalBudget, costToDate, reportedProgress, claims, settlements }: WipInputs) {
  const contractValue = originalContract(project, approvedCOs);
  const adjustedContract = contractValue + approvedCOs;
  const ecac = originalBudget + approvedCOs;
  const costRatio = ecac > 0 ? Math.min(1, costToDate / ecac) : 0;
  const pctComplete = costRatio > 0 ? costRatio : reportedProgress;
  const earnedRevenue = adjustedContract * pctComplete;
  const { billed, received, claimCount } = ownerBillings(claims, settlements);
  const grossProfitForecast = adjustedContract - ecac;
  const grossProfitToDate = earnedRevenue - costToDate;
  return {
    contractValue,
    approvedCOs,
    adjustedContract,
    originalBudget,
    ecac,
    costToDate,
    etc: Math.max(0, ecac - costToDate),
    pctComplete,
    earnedRevenue,
    claimCount,
    billedToDate: billed,
    billedPaid: received,
    accountsReceivable: billed - received,
    overUnderBilling: billed - earnedRevenue,
    backlog: adjustedContract - billed,
    grossProfitForecast,
    grossProfitToDate,
    marginAtCompletion: percentShare(grossProfitForecast, adjustedContract),
    marginToDate: percentShare(grossProfitToDate, earnedRevenue),
  };
}

export type Wip = ReturnType<typeof wip>;

/** The schedule of the reports screen: cost entries alone, and the stored percents. The deep dive feeds `wip` from the financial model. */
export function wipOfRecords(
  { budget, changeOrders, costEntries, claims, settlements }: JobCostRecords & Pick<WipInputs, 'claims' | 'settlements'>,
  project: ContractFields,
): Wip {
  const originalBudget = sumOf(budget, line => num(line.original_budget));
  const done = sumOf(budget, line => (num(line.original_budget) * num(line.percent_complete)) / 100);
  return wip({
    project,
    approvedCOs: approvedCoTotal(changeOrders),
    originalBudget,
    costToDate: sumOf(costEntries.filter(isActualCostEntry), entry => num(entry.amount)),
    reportedProgress: originalBudget > 0 ? done / originalBudget : 0,
    claims,
    settlements,
  });
}

/** Warnings about inputs that the schedule lacks. */
export const missingFromWip = (figures: Wip): string[] =>
  [
    figures.contractValue === 0 && 'No contract value is set: revenue, backlog and profit cannot be relied on.',
    figures.originalBudget === 0 && 'No budget is set: percent complete, profit and margin cannot be relied on.',
    figures.costToDate === 0 && 'No actual cost is recorded yet.',
    figures.claimCount === 0 && 'No progress claim is billed yet.',
  ].filter(sentence => sentence !== false);
