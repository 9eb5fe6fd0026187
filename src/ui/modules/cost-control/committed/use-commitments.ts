import { useMemo } from 'react';
import type { Id } from '../../../../contract/operation.ts';
import { api } from '../../../api.ts';
import { useReads } from '../../../kit/index.ts';
import type { Financials } from '../commands.ts';
import { commitmentsByScope } from './rules.ts';

const READS = { purchaseOrders: api.getPurchaseOrders, subcontracts: api.getSubcontractors };

export function useCommitments(projectId: Id, { budget, costEntries: entries }: Financials) {
  const { purchaseOrders, subcontracts, loading, error } = useReads(READS, projectId);
  const commitments = useMemo(
    () => commitmentsByScope(budget, { purchaseOrders, subcontracts, entries }),
    [purchaseOrders, subcontracts, entries, budget],
  );
  return { commitments, loading, error };
}
