import type { EstimateTotals } from '../../../../rules/estimating/calculation.ts';

/** The scopes of an export. No keys, or the keys of all, mean the whole estimate. */
export function selectedScopes({ tradeTotals }: EstimateTotals, keys: readonly string[] = []) {
  const scopes = keys.length > 0 ? tradeTotals.filter(({ trade }) => keys.includes(trade.client_id)) : tradeTotals;
  return { scopes, isSelection: scopes.length < tradeTotals.length };
}
