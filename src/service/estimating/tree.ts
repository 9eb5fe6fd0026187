import type { EstimateTree, StoredEstimate } from '../../contract/estimate-tree.ts';
import type { Id } from '../../contract/operation.ts';
import { calcEstimateTotals, type EstimateTotals } from '../../rules/estimating/calculation.ts';
import { treeOf } from '../../rules/estimating/tree.ts';
import { rowById, rows } from '../core/database.ts';

export function loadEstimateTree(id: Id): StoredEstimate | null {
  const head = rowById('estimates', id);
  if (!head) return null;
  return {
    ...head,
    trades: rows('select * from estimate_trades where estimate_id = ? order by sort_order, id', id),
    assemblies: rows('select * from estimate_assemblies where estimate_id = ? order by trade_id, sort_order, sn, id', id),
    components: rows('select * from estimate_components where estimate_id = ? order by assembly_id, sort_order, id', id),
    oh_components: rows('select * from estimate_oh_components where estimate_id = ? order by sort_order, id', id),
  };
}

/** A stored estimate with all its figures, as the editor would show them. The rows keep their stored ids. */
export function priceEstimate(id: Id): { tree: EstimateTree; totals: EstimateTotals } | null {
  const stored = loadEstimateTree(id);
  const tree = stored && treeOf(stored);
  return tree && { tree, totals: calcEstimateTotals(tree) };
}
