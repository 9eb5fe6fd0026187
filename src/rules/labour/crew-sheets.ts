import { roundMoney } from '../values/money.ts';
import { num, type Stored } from '../values/values.ts';

type CrewSheet = Partial<
  Record<'regular_hours' | 'overtime_hours' | 'doubletime_hours' | 'base_rate' | 'ot_rate' | 'dt_rate' | 'burden_pct', Stored>
>;

/** What a worker's day costs with its burden, and the rates used: an empty one is 1.5 or 2 times the base rate. */
export function crewSheetCost(sheet: CrewSheet): { ot_rate: number; dt_rate: number; total_cost: number } {
  const base = num(sheet.base_rate);
  const ot_rate = num(sheet.ot_rate, base * 1.5);
  const dt_rate = num(sheet.dt_rate, base * 2);
  const labour = num(sheet.regular_hours) * base + num(sheet.overtime_hours) * ot_rate + num(sheet.doubletime_hours) * dt_rate;
  return { ot_rate, dt_rate, total_cost: roundMoney(labour * (1 + num(sheet.burden_pct) / 100)) };
}
