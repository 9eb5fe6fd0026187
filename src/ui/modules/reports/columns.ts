import { todayIso } from '../../../rules/values/dates.ts';
import { formatMoneyShort } from '../../../rules/values/money.ts';
import { type Key, type ReportColumn, unlessZero } from '../../kit/index.ts';
import { gainTone } from '../../shared/reports/tones.ts';

/** A column of amounts. Its total shows 0 as an amount, even if the rows show a dash. */
export const amount = <Row>(key: Key<Row>, label: string, more: Partial<ReportColumn<Row>> = {}): ReportColumn<Row> => ({
  key,
  label,
  align: 'right',
  as: formatMoneyShort,
  total: { as: formatMoneyShort },
  ...more,
});

/** An amount that is green from 0 and red below. */
export const result = <Row>(key: Key<Row>, label: string): ReportColumn<Row> =>
  amount(key, label, { tone: row => gainTone(Number(row[key])) });

export const nonZeroOrDash = unlessZero(formatMoneyShort);

export const generatedToday = (): string => `Generated: ${todayIso()}`;
