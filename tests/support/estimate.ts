import type { Assembly, Component, Estimate, EstimateTree, Trade } from '../../src/contract/estimate-tree.ts';
import { newAssembly, newComponent, newEstimate, newTrade } from '../../src/rules/estimating/tree.ts';

/** A trade, then each of its assemblies with its lines. */
export type ScopeFields = [Partial<Trade>, ...[Partial<Assembly>, ...Partial<Component>[]][]];

/** An unsaved estimate from the fields that matter to a test. */
export function treeWith(
  head: Partial<Estimate>,
  scopes: ScopeFields[],
  project: Parameters<typeof newEstimate>[0] = null,
  date = '2026-03-30',
): EstimateTree {
  const tree: EstimateTree = {
    estimate: { ...newEstimate(project, date), ...head },
    trades: [],
    assemblies: [],
    components: [],
    oh_components: [],
  };
  for (const [tradeFields, ...assemblies] of scopes) {
    const trade = newTrade({ sort_order: tree.trades.length, ...tradeFields });
    tree.trades.push(trade);
    for (const [index, [assemblyFields, ...lines]] of assemblies.entries()) {
      const assembly = newAssembly({ sn: index + 1, ...assemblyFields, client_trade_id: trade.client_id });
      tree.assemblies.push(assembly);
      tree.components.push(
        ...lines.map((line, sort_order) => newComponent({ sort_order, ...line, client_assembly_id: assembly.client_id })),
      );
    }
  }
  return tree;
}
