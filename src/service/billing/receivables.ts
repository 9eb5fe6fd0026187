import type { AgingKey, billing, OwnerStatement, PaymentScorecard, ReceivableClaim, Receivables } from '../../contract/billing.ts';
import type { Handlers, Id } from '../../contract/operation.ts';
import { agingBucket } from '../../rules/billing/settlement.ts';
import { approvedCoTotal } from '../../rules/changes/change-orders.ts';
import { contractPriceOf } from '../../rules/projects/projects.ts';
import { daysBetween, todayIso } from '../../rules/values/dates.ts';
import { roundCents } from '../../rules/values/money.ts';
import { isApprovedCo, isOutgoingClaim, sqlConditions } from '../../rules/values/statuses.ts';
import { groupBy, normalized, num, sumOf } from '../../rules/values/values.ts';
import { rowById, rows } from '../core/database.ts';
import { billingPosition, claimSettlements } from './position.ts';
import { scheduleOf } from './schedule-of-values.ts';

const AGING: [key: AgingKey, label: string][] = [
  ['current', 'Current (not yet due)'],
  ['d1_30', '1-30 days overdue'],
  ['d31_60', '31-60 days overdue'],
  ['d61_90', '61-90 days overdue'],
  ['d90plus', '90+ days overdue'],
];

/** The live claims that the company sent, of all projects, with what is still owed on each. */
function outgoingClaims(): ReceivableClaim[] {
  const claims = rows<ReceivableClaim & { role: string | null }>(
    `select c.id, c.project_id, c.claim_number, c.gross_amount, c.holdback_amount, c.net_amount, c.gc_holdback_held, c.submitted_date,
       c.approved_date, c.paid_date, c.due_date, c.terms_days, c.status, c.gc_vendor_id, c.role,
       p.name as project_name, p.client_name, v.name as gc_name
     from progress_claims c left join projects p on p.id = c.project_id left join vendors v on v.id = c.gc_vendor_id
     where ${sqlConditions('c').SQL_CLAIM_LIVE} order by c.due_date, c.submitted_date, c.id`,
  );
  const settlementOf = claimSettlements();
  return claims.filter(isOutgoingClaim).map(({ role: _, ...claim }) => ({ ...claim, outstanding: settlementOf(claim).outstanding }));
}

const gradeFor = (daysToPay: number): PaymentScorecard['grade'] =>
  daysToPay <= 35 ? 'A' : daysToPay <= 50 ? 'B' : daysToPay <= 75 ? 'C' : 'D';

function scorecard(gc_vendor_id: Id, claims: ReceivableClaim[]): PaymentScorecard {
  const totalDays = sumOf(claims, claim => Math.max(0, daysBetween(claim.submitted_date, claim.paid_date) ?? 0));
  const onTime = claims.filter(claim => (daysBetween(claim.paid_date, claim.due_date) ?? -1) >= 0).length;
  return {
    gc_vendor_id,
    gc_name: claims[0].gc_name,
    claims: claims.length,
    totalDays,
    onTime,
    totalBilled: roundCents(sumOf(claims, claim => num(claim.gross_amount))),
    avgDaysToPay: Math.round(totalDays / claims.length),
    onTimePct: (onTime / claims.length) * 100,
    grade: gradeFor(totalDays / claims.length),
  };
}

export const receivables: Handlers<typeof billing> = {
  getOwnerStatement(id) {
    const project = rowById('projects', id);
    if (!project) return null;
    const all = rows<OwnerStatement['cos']['all'][number]>(
      'select co_number, type, description, co_value, status, submitted_date from change_orders where project_id = ? order by submitted_date, id',
      id,
    );
    const approvedTotal = roundCents(approvedCoTotal(all));
    const originalContract = contractPriceOf(project, approvedTotal, scheduleOf(id));
    const revisedContract = roundCents(originalContract + approvedTotal);
    const { claims, billed, paid, released, outstanding } = billingPosition(id);
    return {
      project,
      originalContract,
      cos: { all, approved: all.filter(isApprovedCo), approvedTotal },
      revisedContract,
      claims,
      billed,
      holdbackHeld: outstanding,
      holdbackReleased: released,
      paid,
      balance: roundCents(revisedContract - paid),
      asOf: new Date().toISOString(),
    };
  },

  getReceivablesFromGc() {
    const asOf = todayIso();
    const claims = outgoingClaims().filter(claim => claim.outstanding !== 0 || normalized(claim.status) !== 'paid');
    const owed = claims.filter(claim => claim.outstanding !== 0);
    const aged = groupBy(owed, claim => agingBucket(daysBetween(claim.due_date, asOf)));
    const total = (list: ReceivableClaim[]) => roundCents(sumOf(list, claim => claim.outstanding));
    const buckets = AGING.map(([key, label], index) => {
      const inBucket = aged.get(index) ?? [];
      return [key, { label, count: inBucket.length, total: total(inBucket) }];
    });
    return {
      buckets: Object.fromEntries(buckets) as Receivables['buckets'],
      totalOutstanding: total(owed),
      asOf,
      claimCount: claims.length,
      claims,
    };
  },

  getGcPaymentScorecard() {
    // Earlier versions kept the paid date of a claim whose receipt was deleted, so the date alone does not make it paid.
    const paid = outgoingClaims().filter(claim => claim.gc_vendor_id && claim.paid_date && claim.submitted_date && claim.outstanding === 0);
    const scorecards = [...groupBy(paid, claim => claim.gc_vendor_id!)].map(([vendor, claims]) => scorecard(vendor, claims));
    return { scorecards: scorecards.sort((a, b) => a.avgDaysToPay - b.avgDaysToPay) };
  },
};
