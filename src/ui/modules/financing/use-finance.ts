import { useMemo } from 'react';
import { api } from '../../api.ts';
import { useAppContext, useReads } from '../../kit/index.ts';
import { useBooks } from '../../shared/accounting/books.ts';
import { financeSummary } from './rules.ts';

const READS = {
  sources: api.getFinancingSources,
  draws: api.getLoanDraws,
  budget: api.getBudget,
  changeOrders: api.getChangeOrders,
  assets: api.getAssets,
};

/** The active project's lists and their summary. `finance` is undefined until all lists have loaded, so that no figure is incomplete. */
export function useFinance() {
  const project = useAppContext(context => context.project?.id);
  const { records, isRead, errors } = useBooks();
  const { sources, draws, budget, changeOrders, assets, error } = useReads(READS, project);
  const finance = useMemo(() => {
    if (!isRead || !sources || !draws || !budget || !changeOrders || !assets) return undefined;
    const lists = { ...records, sources, draws, budget, changeOrders, assets };
    return { ...lists, summary: financeSummary(lists) };
  }, [isRead, records, sources, draws, budget, changeOrders, assets]);
  return { finance, error: error ?? errors.at(0) };
}

export type Finance = NonNullable<ReturnType<typeof useFinance>['finance']>;
