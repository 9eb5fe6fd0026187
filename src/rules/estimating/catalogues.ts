import { MASTERFORMAT_DIVISIONS } from '../../data/masterformat.ts';
import { SCOPE_GROUPS } from '../../data/scopes.ts';
import { PROJECT_TRADES } from '../../data/trades.ts';

export const TRADE_TYPES = PROJECT_TRADES.map(trade => trade.name);
export const ALL_SCOPES = SCOPE_GROUPS.flatMap(group => group.scopes);

const tradeOf = (name: string | null | undefined) => PROJECT_TRADES.find(trade => trade.name === name);
const other = tradeOf('Other')!;

/** The divisions that a trade works in; all of them for a custom trade. */
export function divisionsForTrade(trade: string | null | undefined) {
  const ids = tradeOf(trade)?.divisions;
  return ids ? MASTERFORMAT_DIVISIONS.filter(division => ids.includes(division.id)) : MASTERFORMAT_DIVISIONS;
}

/** The compensation premium that a project of this trade starts with, in percent of payroll. */
export const compRateForTrade = (trade: string | null | undefined) => tradeOf(trade)?.compensation ?? other.compensation!;

export const labourRatesForTrade = (trade: string | null | undefined) => tradeOf(trade)?.labour ?? other.labour!;

export const scopeColour = (scope: string | null | undefined): string =>
  SCOPE_GROUPS.find(group => scope && group.scopes.includes(scope))?.colour ?? '#94a3b8';
