import { roundMoney } from '../../../rules/values/money.ts';
import { formatAmount } from '../../shared/cost/formats.ts';

/** The labels of a money axis. */
export const inThousands = (amount: number): string => `$${Math.round(amount / 1000) + 0}k`;

/** A variance that cannot be calculated counts as 0. */
export const isOver = (variance: number | null): boolean => roundMoney(variance) < 0;

/** "$500.00 under", "$500.00 over" */
export const underOrOver = (variance: number | null): string =>
  `${formatAmount(Math.abs(variance ?? 0))} ${isOver(variance) ? 'over' : 'under'}`;
