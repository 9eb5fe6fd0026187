import { claimNetOfTax } from '../billing/claim-amounts.ts';
import { claimSettlement, entriesOf, type SettledDocument, type SettlementEntry } from '../billing/settlement.ts';
import type { BillFields } from '../cost/costs.ts';
import { ownersReleases, type Release } from '../holdback/holdback.ts';
import { formatCurrency, roundMoney } from '../values/money.ts';
import { isCountingBill, isLiveClaim } from '../values/statuses.ts';
import { plural } from '../values/text.ts';
import { normalized, num, type Stored, scopeKey, sumOf } from '../values/values.ts';

/** Counting rules shared by several reports. */

/** The row of a report that a scope belongs to. */
export const scopeRowName = (scope: Stored): string => scopeKey(scope) || '— Unscoped —';

export const isPaid = (record: { status?: Stored }): boolean => normalized(record.status) === 'paid';

/** For a report that counts cost entries alone: a warning about the approved and paid vendor bills that it leaves out. `count` tells how many an amount stands for. */
export function uncostedBillsWarning(uncostedBills: readonly (BillFields & { count?: number })[]): string[] {
  const bills = uncostedBills.filter(isCountingBill);
  const amount = sumOf(bills, bill => num(bill.amount));
  if (amount === 0) return [];
  const count = plural(
    sumOf(bills, bill => bill.count ?? 1),
    'approved or paid vendor bill',
  );
  return [
    `Not counted as cost here: ${formatCurrency(roundMoney(amount))} in ${count} without a cost entry. Cost Control includes this amount.`,
  ];
}

export type BilledClaim = NonNullable<Parameters<typeof claimNetOfTax>[0]> & SettledDocument;

/** A project's payments and credit notes, on claims and on vendor bills. */
export interface SettlementRecords<Entry = SettlementEntry> {
  payments: readonly Entry[];
  creditNotes: readonly Entry[];
}

/** The part of a claim's amount due, after credit notes, that the owner has paid. */
function receivedShare(claim: BilledClaim, { payments, creditNotes }: SettlementRecords): number {
  const { due, paid, credited } = claimSettlement(claim, payments, creditNotes);
  if (due > credited) return Math.min(1, paid / (due - credited));
  return isPaid(claim) && credited === 0 ? 1 : 0;
}

/**
 * What live claims have billed, holdback included, and what the owner has paid of it, both less credit notes and before tax. Holdback
 * is received when the owner releases it.
 */
export function ownerBillings(claims: readonly BilledClaim[], settlements: SettlementRecords, releases: readonly Release[]) {
  const live = claims.filter(isLiveClaim);
  const billed = (claim: BilledClaim) =>
    claimNetOfTax(claim) - sumOf(entriesOf('claim', claim, settlements.creditNotes), note => num(note.amount));
  const paid = sumOf(live, claim => (billed(claim) - num(claim.holdback_amount)) * receivedShare(claim, settlements));
  const released = sumOf(ownersReleases(releases), release => num(release.amount));
  return { billed: sumOf(live, billed), received: paid + released, claimCount: live.length };
}
