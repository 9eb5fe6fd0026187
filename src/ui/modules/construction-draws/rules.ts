import { num, sumOf } from '../../../rules/values/values.ts';
import type { Row } from '../../../schema/tables.ts';

type Request = Partial<Row<'draw_requests'>>;

/** A request saved without an approved amount stores 0: it was funded as requested. */
const drawFundedAmount = (request: Request): number =>
  num(request.amount_approved) > 0 ? num(request.amount_approved) : num(request.amount_requested);

export function drawTotals(schedule: readonly Partial<Row<'draw_schedules'>>[], requests: readonly Request[]) {
  const planned = sumOf(schedule, line => num(line.planned_amount));
  const funded = sumOf(
    requests.filter(request => request.status === 'funded'),
    drawFundedAmount,
  );
  return { planned, requested: sumOf(requests, request => num(request.amount_requested)), funded, remaining: planned - funded };
}
