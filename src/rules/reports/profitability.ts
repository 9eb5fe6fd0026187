import type { Id } from '../../contract/operation.ts';
import type { FinancialAggregates, UncostedBillSum } from '../../contract/reports.ts';
import { normalized, num, percentShare, type Stored, sumOf } from '../values/values.ts';
import { type ContractFields, costAtCompletion, costBeyondEcac, originalContract, projectBudget } from './wip.ts';

const COUNTED_STATUSES = ['active', 'completed', 'tender', 'planning'];

type ListedProject = ContractFields & { id: Id; name: string; status?: string | null; is_demo?: Stored };

function projectLine(project: ListedProject, aggregates: FinancialAggregates = {}, progress = 0) {
  const originalBudget = projectBudget(project, num(aggregates.original_budget));
  const approvedCOs = num(aggregates.approved_co_total);
  const contractValue = originalContract(project, approvedCOs);
  // A project in tender has no contract yet: its budget stands in, at a margin of 0.
  const adjustedContract = (contractValue || originalBudget) + approvedCOs;
  const actualCost = num(aggregates.actual_cost);
  const ecac = costAtCompletion(originalBudget + approvedCOs, actualCost);
  const grossProfit = adjustedContract - ecac;
  return {
    id: project.id,
    name: project.name,
    status: project.status,
    contractValue,
    originalBudget,
    approvedCOs,
    adjustedContract,
    ecac,
    actualCost,
    costBeyondEcac: costBeyondEcac(project, ecac, actualCost, progress),
    grossProfit,
    margin: percentShare(grossProfit, adjustedContract),
  };
}

export type ProjectProfit = ReturnType<typeof projectLine>;

/** The forecast gross profit of each running, finished or pursued project, in the order of the list. */
export function profitability(records: {
  projects: readonly ListedProject[];
  aggregates: Record<Id, FinancialAggregates | undefined>;
  /** As Cost Control shows it, a fraction. */
  progress: Record<Id, number | undefined>;
  uncostedBills: readonly UncostedBillSum[];
}) {
  const rows = records.projects
    .filter(project => !num(project.is_demo) && COUNTED_STATUSES.includes(normalized(project.status)))
    .map(project => projectLine(project, records.aggregates[project.id], records.progress[project.id]));
  const sum = (name: Exclude<keyof ProjectProfit, 'name' | 'status'>) => sumOf(rows, row => row[name]);
  const [adjustedContract, grossProfit] = [sum('adjustedContract'), sum('grossProfit')];
  const counted = new Set<Id | null>(rows.map(row => row.id));
  return {
    rows,
    uncostedBills: records.uncostedBills.filter(({ project_id }) => counted.has(project_id)),
    total: {
      contractValue: sum('contractValue'),
      approvedCOs: sum('approvedCOs'),
      adjustedContract,
      ecac: sum('ecac'),
      actualCost: sum('actualCost'),
      grossProfit,
      margin: percentShare(grossProfit, adjustedContract),
    },
  };
}
