import { claimNetOfTax } from '../billing/claims.ts';
import { isLiveClaim } from '../values/statuses.ts';
import { normalized, type Stored, scopeKey, sumOf } from '../values/values.ts';

/** What several reports count in the same way. */

/** The row of a report that a scope belongs to. */
export const scopeRowName = (scope: Stored): string => scopeKey(scope) || '— Unscoped —';

export const isPaid = (record: { status?: Stored }): boolean => normalized(record.status) === 'paid';

export type BilledClaim = NonNullable<Parameters<typeof claimNetOfTax>[0]> & { status?: Stored };

/** Live claims before tax, holdback included: revenue, not cash. A claim counts as received once it is marked paid. */
export function ownerBillings(claims: readonly BilledClaim[]) {
  const live = claims.filter(isLiveClaim);
  return { billed: sumOf(live, claimNetOfTax), received: sumOf(live.filter(isPaid), claimNetOfTax), claimCount: live.length };
}
