import { isState } from '../law/tax.ts';
import { roundCents as roundHundredths } from '../values/money.ts';
import { sumOf } from '../values/values.ts';

export interface OvertimeRule {
  /** Hours a day after which overtime begins; null where only the week counts. */
  daily: number | null;
  weekly: number;
  /** `sum`: daily overtime, plus weekly overtime on the other hours. `greater`: whichever of the two is more. */
  mode: 'sum' | 'greater';
}

const weeklyOnly = (weekly: number): OvertimeRule => ({ daily: null, weekly, mode: 'sum' });
const EIGHT_AND_FORTY: OvertimeRule = { daily: 8, weekly: 40, mode: 'sum' };

/** The general thresholds of each jurisdiction's employment standards. */
export const OVERTIME_RULES: Record<string, OvertimeRule> = {
  ON: weeklyOnly(44),
  BC: EIGHT_AND_FORTY,
  AB: { daily: 8, weekly: 44, mode: 'greater' },
  SK: EIGHT_AND_FORTY,
  MB: EIGHT_AND_FORTY,
  QC: weeklyOnly(40),
  NB: weeklyOnly(44),
  NS: weeklyOnly(48),
  PE: weeklyOnly(44),
  NL: weeklyOnly(40),
  YT: EIGHT_AND_FORTY,
  NT: EIGHT_AND_FORTY,
  NU: EIGHT_AND_FORTY,
  FED: EIGHT_AND_FORTY,
  /** The federal rule, which is used for every state. */
  US: weeklyOnly(40),
};

/** The key in `OVERTIME_RULES` for a province or state; Ontario's for an unknown code. */
export function overtimeCodeFor(place: string | null | undefined): string {
  const code = (place ?? '').toUpperCase();
  if (isState(code)) return 'US';
  return Object.hasOwn(OVERTIME_RULES, code) ? code : 'ON';
}

export const overtimeRuleFor = (place: string | null | undefined): OvertimeRule => OVERTIME_RULES[overtimeCodeFor(place)]!;

export function splitWeekHours(hoursByDay: readonly number[], { daily, weekly, mode }: OvertimeRule) {
  const total = sumOf(hoursByDay, hours => hours);
  const dailyOvertime = daily ? sumOf(hoursByDay, hours => Math.max(0, hours - daily)) : 0;
  const earned = mode === 'greater' ? Math.max(dailyOvertime, total - weekly) : dailyOvertime + Math.max(0, total - dailyOvertime - weekly);
  const overtime = Math.min(total, earned);
  return { regular: roundHundredths(total - overtime), overtime: roundHundredths(overtime), total: roundHundredths(total) };
}
