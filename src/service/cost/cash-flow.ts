import type { ActualCashflow, CashflowType, cost } from '../../contract/cost.ts';
import type { Handlers, Id } from '../../contract/operation.ts';
import { monthKey } from '../../rules/values/dates.ts';
import { roundCents } from '../../rules/values/money.ts';
import { isDrawn } from '../../rules/values/statuses.ts';
import { num, sumByKey } from '../../rules/values/values.ts';
import type { Row } from '../../schema/tables.ts';
import { existing, inTransaction, rows, run } from '../core/database.ts';
import { knownFields, upsert } from '../core/writer.ts';

const MOST_ACTUAL_PERIODS = 500;

const tableFor = (type: CashflowType | undefined) => (type === 'actual' ? 'cashflow_actual' : 'cashflow_forecast');

/** The stored periods with each month's loan draws added to the first of that month; a month with draws alone gets a row of its own. */
function actualPeriods(project: Id): ActualCashflow[] {
  const draws = sumByKey(
    rows<Row<'loan_draws'>>(`select draw_date, amount, status from loan_draws where project_id = ? and draw_date <> ''`, project).filter(
      isDrawn,
    ),
    draw => monthKey(draw.draw_date),
    draw => num(draw.amount),
  );
  const stored = rows<Row<'cashflow_actual'>>(
    `select * from cashflow_actual where project_id = ? order by period, id limit ${MOST_ACTUAL_PERIODS}`,
    project,
  ).map((period): ActualCashflow => {
    const month = period.period ?? '';
    const drawn = roundCents(draws.get(month));
    draws.delete(month);
    return drawn > 0 ? { ...period, net: roundCents(num(period.net) + drawn), _draws: drawn, _includes_draws: true } : period;
  });
  const drawsAlone = [...draws].map(([period, amount]): ActualCashflow => {
    const drawn = roundCents(amount);
    return { id: null, project_id: project, period, net: drawn, _draws: drawn, _from_loan_draws: true };
  });
  return [...stored, ...drawsAlone].sort((a, b) => (a.period ?? '').localeCompare(b.period ?? ''));
}

export const cashFlow: Handlers<typeof cost> = {
  getCashflow: project => ({
    forecast: rows('select * from cashflow_forecast where project_id = ? order by period, id', project),
    actual: actualPeriods(project),
  }),

  /** A row whose type was switched moves to the other table, where it gets a new id. */
  saveCashflow({ id, type, from_type = type, ...period }) {
    const source = tableFor(from_type);
    const target = tableFor(type);
    const fields = knownFields(target, period);
    if (!id) return upsert(target, fields);
    if (source === target) return upsert(target, { ...fields, id }, id);
    return inTransaction(() => {
      const stored = existing(source, id, `upsert: ${source} row ${id} not found`);
      run(`delete from ${source} where id = ?`, id);
      return upsert(target, { ...knownFields(target, stored), ...fields });
    });
  },

  deleteCashflow(id, type) {
    run(`delete from ${tableFor(type)} where id = ?`, id);
    return { id };
  },
};
