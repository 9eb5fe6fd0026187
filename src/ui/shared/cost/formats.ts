import type { BudgetSource, EvmMetrics } from '../../../rules/cost/earned-value.ts';
import { roundMoney } from '../../../rules/values/money.ts';
import { band, companyMoney, type Tone } from '../../kit/index.ts';

/** A computed amount in the company's currency. Forecasts are quotients, which would show tenths of a cent. */
export const formatAmount = (value: unknown): string => companyMoney(roundMoney(value));

const STAND_INS = {
  project: 'From project budget + approved COs (no budget pushed yet)',
  contract: 'From contract value (no budget pushed yet)',
};

/** The line below a project's budget: `ofLines`, unless another amount stands in for missing budget lines. */
export const budgetNote = (source: BudgetSource, ofLines: string): string => (source === 'lines' ? ofLines : STAND_INS[source]);

/** The same format with a plus sign from 0 upward. */
export const withSign =
  (format: (value: unknown) => string) =>
  (value: unknown): string =>
    `${roundMoney(value) >= 0 ? '+' : ''}${format(value)}`;

/** Green from 0 upward, red below. Less than half a cent is no overrun. */
export const varianceTone = (amount: number | null): Tone => (roundMoney(amount) >= 0 ? 'green' : 'red');

/** CPI, SPI or TCPI with two decimals. */
export const formatIndex = (index: number | null | undefined): string => (Number.isFinite(index) ? index!.toFixed(2) : '—');

export function indexTone(index: number | null, amberFrom = 0.85): Tone {
  if (index === null) return 'gray';
  return band<Tone>(
    index,
    [
      [1, 'green'],
      [amberFrom, 'yellow'],
    ],
    'red',
  );
}

type Totals = Pick<EvmMetrics, 'bac' | 'ev' | 'ac' | 'tcpi'>;

/** The budget is overspent, or spent while work remains. There is no TCPI then: no efficiency would do. */
export const isBudgetSpent = ({ bac, ev, ac }: Totals): boolean => bac > 0 && ac >= bac && (ev < bac || ac > bac);

/** Above a TCPI of 1.2 the budget can hardly be met any more. */
export const isHardToRecover = (totals: Totals): boolean => (totals.tcpi ?? 0) > 1.2 || isBudgetSpent(totals);
