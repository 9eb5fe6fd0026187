import type { cost } from '../../contract/cost.ts';
import type { Handlers, Id } from '../../contract/operation.ts';
import type { wiring } from '../../contract/wiring.ts';
import { projectProgress } from '../../rules/cost/earned-value.ts';
import { DEFAULT_HOLDBACK_PCT, stillHeld } from '../../rules/holdback/holdback.ts';
import { daysBetween, parseIsoDate, todayIso } from '../../rules/values/dates.ts';
import { roundCents } from '../../rules/values/money.ts';
import { SQL_CO_APPROVED, SQL_CO_SIGNED } from '../../rules/values/statuses.ts';
import { num, sumOf } from '../../rules/values/values.ts';
import type { Row } from '../../schema/tables.ts';
import { billingPosition, holdbackWithheld } from '../billing/position.ts';
import { inTransaction, value } from '../core/database.ts';
import { upsert } from '../core/writer.ts';
import { existingProject } from '../projects/existing.ts';
import { actualCostOf, budgetOf } from './budget.ts';

const within = (least: number, most: number, number: number) => Math.min(most, Math.max(least, number));
const ratio = (dividend: number, divisor: number) => (divisor > 0 ? dividend / divisor : null);

/** How much of the project's time has passed, 0 to 1. A date that is missing counts as today. */
function elapsedShare({ start_date, end_date }: Row<'projects'>): number {
  const [start, end] = [start_date, end_date].map(date => parseIsoDate(date) ?? todayIso());
  const duration = Math.max(1, daysBetween(start, end)!);
  return within(0, duration, daysBetween(start, todayIso())!) / duration;
}

const approvedChangesOf = (project: Id): number =>
  value<number>(`select total(${SQL_CO_SIGNED}) from change_orders where project_id = ? and ${SQL_CO_APPROVED}`, project)!;

const live: Handlers<typeof cost> = {
  getEvmSnapshot(project) {
    if (!project) return null;
    const position = billingPosition(project);
    const holdbackHeld = stillHeld(holdbackWithheld(position, DEFAULT_HOLDBACK_PCT / 100), position.released);
    const ev = position.billed;
    return { ev, ac: actualCostOf(project), holdbackHeld, evCollectible: Math.max(0, roundCents(ev - holdbackHeld)) };
  },
};

const stored: Handlers<typeof wiring> = {
  /** Every call adds a snapshot. */
  reconcileEVM: id =>
    inTransaction(() => {
      const project = existingProject(id);
      const lines = budgetOf(id);
      const bac = sumOf(lines, line => num(line.original_budget)) + approvedChangesOf(id);
      const ev = roundCents(bac * projectProgress(lines));
      const ac = actualCostOf(id);
      const pv = bac * elapsedShare(project);
      const cpi = ratio(ev, ac);
      const eac = cpi ? bac / cpi : bac;
      const figures = {
        bac: roundCents(bac),
        pv: roundCents(pv),
        ev,
        ac,
        cpi,
        spi: ratio(ev, pv),
        cv: roundCents(ev - ac),
        sv: roundCents(ev - pv),
        eac: roundCents(eac),
        vac: roundCents(bac - eac),
        pct_complete: ratio(ev, bac) ?? 0,
      };
      const snapshot = upsert('evm_snapshots', {
        ...figures,
        project_id: id,
        snapshot_date: todayIso(),
        tcpi: ratio(bac - ev, bac - ac),
        etc: roundCents(Math.max(0, eac - ac)),
      });
      return { snapshot_id: snapshot.id, ...figures, budget_lines: lines.length };
    }),
};

export const earnedValue = { ...live, wiring: stored };
