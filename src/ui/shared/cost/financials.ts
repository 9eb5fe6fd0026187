import { useMemo } from 'react';
import { computeFinancials } from '../../../rules/cost/earned-value.ts';
import { api } from '../../api.ts';
import { useReads } from '../../kit/data/read.ts';
import { useProjects } from '../../shell/session/projects.tsx';

const reads = {
  budget: api.getBudget,
  costEntries: api.getCostEntries,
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
  const financials = useMemo(
    () => computeFinancials({ budget, costEntries, changeOrders, invoices, scheduleTasks }, activeProject, new Date()),
    [budget, costEntries, changeOrders, invoices, scheduleTasks, activeProject],
  );
  return {
    ...financials,
    budget,
    costEntries,
    changeOrders,
    invoices,
    scheduleTasks,
    loading,
    error: error && "Could not load the project's figures",
  };
}
