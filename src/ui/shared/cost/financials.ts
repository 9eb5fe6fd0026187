import { useMemo } from 'react';
import type { Answer, Id } from '../../../contract/operation.ts';
import { computeFinancials } from '../../../rules/cost/earned-value.ts';
import type { Row } from '../../../schema/tables.ts';
import { api } from '../../api.ts';
import { useReads } from '../../kit/data/read.ts';
import { useProjects } from '../../shell/session/projects.tsx';

/** The most entries that the service answers at once. */
const PAGE = 5_000;

/** Every cost entry of a project: with a part of them, its cost would be too low. */
export async function allCostEntries(project: Id): Promise<Answer<Row<'cost_entries'>[]>> {
  const entries: Row<'cost_entries'>[] = [];
  for (;;) {
    const page = await api.getCostEntries(project, { limit: PAGE, offset: entries.length });
    if (!page.success) return page;
    entries.push(...page.data);
    if (page.data.length < PAGE) return { success: true, data: entries };
  }
}

const reads = {
  budget: api.getBudget,
  costEntries: allCostEntries,
  changeOrders: api.getChangeOrders,
  invoices: api.getInvoices,
  scheduleTasks: api.getScheduleTasks,
};

const NONE: never[] = [];

/**
 * The records and the financial model of the active project. A failed read is an `error`, never a project without
 * records: a screen shows its text in place of figures.
 */
export function useProjectFinancials() {
  const { activeProject } = useProjects();
  const { loading, error, ...read } = useReads(reads, activeProject?.id);
  const { budget = NONE, costEntries = NONE, changeOrders = NONE, invoices = NONE, scheduleTasks = NONE } = read;
  const model = useMemo(
    () => computeFinancials({ budget, costEntries, changeOrders, invoices, scheduleTasks }, activeProject, new Date()),
    [budget, costEntries, changeOrders, invoices, scheduleTasks, activeProject],
  );
  return {
    ...model,
    budget,
    costEntries,
    changeOrders,
    invoices,
    scheduleTasks,
    loading,
    error: error && "Could not load the project's figures",
  };
}
