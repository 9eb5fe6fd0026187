import { claimNetOfTax } from '../billing/claims.ts';
import { documentDue, entriesOf, type SettledDocument, type SettlementEntry } from '../billing/settlement.ts';
import { isLiveClaim } from '../values/statuses.ts';
import { normalized, num, type Stored, scopeKey, sumOf } from '../values/values.ts';

/** What several reports count in the same way. */

/** The row of a report that a scope belongs to. */
export const scopeRowName = (scope: Stored): string => scopeKey(scope) || '— Unscoped —';

export const isPaid = (record: { status?: Stored }): boolean => normalized(record.status) === 'paid';

export type BilledClaim = NonNullable<Parameters<typeof claimNetOfTax>[0]> & SettledDocument;

/** All of a paid claim; of any other, the part of its amount due that receipts cover. */
function receivedShare(claim: BilledClaim, payments: readonly SettlementEntry[]): number {
  if (isPaid(claim)) return 1;
  const due = documentDue('claim', claim);
  return due > 0 ? Math.min(1, sumOf(entriesOf('claim', claim, payments), payment => num(payment.amount)) / due) : 0;
}

/** Live claims before tax, holdback included: revenue, not cash. */
export function ownerBillings(claims: readonly BilledClaim[], payments: readonly SettlementEntry[]) {
  const live = claims.filter(isLiveClaim);
  const received = sumOf(live, claim => claimNetOfTax(claim) * receivedShare(claim, payments));
  return { billed: sumOf(live, claimNetOfTax), received, claimCount: live.length };
}
