/** Workers' compensation premiums by trade, for the labour burden of an estimate. */
import type { estimatingLibrary } from '../../contract/estimating-library.ts';
import type { Handlers } from '../../contract/operation.ts';
import { DEFAULT_WSIB_AUTHORITY, WSIB_CLASS_RATES, WSIB_RATES_EFFECTIVE } from '../../data/estimating/wsib-class-rates.ts';
import type { Row } from '../../schema/tables.ts';
import { inTransaction, rows, value } from '../core/database.ts';
import { insertRow } from '../core/writer.ts';

/** A stored pattern that is no regular expression matches nothing. */
function matches(pattern: string, tradeName: string): boolean {
  try {
    return new RegExp(pattern, 'i').test(tradeName);
  } catch {
    return false;
  }
}

export const burdenRates: Handlers<typeof estimatingLibrary, 'lookupWsibRate' | 'seedWsibDefaults'> = {
  /** The longest pattern is tried first, so that a specific class wins over a general one. */
  lookupWsibRate(trade) {
    if (!trade?.tradeName) return { rate_pct: null };
    const source = trade.authority || DEFAULT_WSIB_AUTHORITY;
    const rate = rows<Row<'wsib_class_rates'>>(
      'select * from wsib_class_rates where authority = ? order by length(trade_pattern) desc, id',
      source,
    ).find(({ trade_pattern }) => matches(trade_pattern, trade.tradeName));
    return rate ? { rate_pct: rate.rate_pct, class_code: rate.class_code, source, pattern: rate.trade_pattern } : { rate_pct: null };
  },
  seedWsibDefaults: board =>
    inTransaction(() => {
      const authority = board || DEFAULT_WSIB_AUTHORITY;
      const count = value<number>('select count(*) from wsib_class_rates where authority = ?', authority)!;
      if (count > 0) return { skipped: true, count };
      for (const [trade_pattern, class_code, rate_pct, note] of WSIB_CLASS_RATES) {
        insertRow('wsib_class_rates', { authority, trade_pattern, class_code, rate_pct, note, effective_date: WSIB_RATES_EFFECTIVE });
      }
      return { inserted: WSIB_CLASS_RATES.length, authority };
    }),
};
