import { claimNetOfTax } from '../../../../rules/billing/claim-amounts.ts';
import { isSameBill } from '../../../../rules/cost/costs.ts';
import { roundCents } from '../../../../rules/values/money.ts';
import { isActualCostEntry, isExportedBill, isLiveClaim } from '../../../../rules/values/statuses.ts';
import { docNumber, groupBy, num } from '../../../../rules/values/values.ts';
import type { Row } from '../../../../schema/tables.ts';

/** Which records go to an accounting program, and their amounts. Every file format reads them through here. */

export type Claim = Partial<Row<'progress_claims'>> & { project_name?: string; client_name?: string };
export type Bill = Partial<Row<'invoices'>> & { project_name?: string };
export type CostEntry = Partial<Row<'cost_entries'>>;
/** A vendor, or a project's client in the same form. */
export type Contact = Partial<Row<'vendors'>>;

export const exportedClaims = <Record extends Claim>(claims: readonly Record[]): Record[] => claims.filter(isLiveClaim);
export const exportedBills = <Record extends Bill>(bills: readonly Record[]): Record[] => bills.filter(isExportedBill);

/** Commitments are not owed yet, and a cost entry that duplicates an exported bill would be owed twice. */
export function exportedCostEntries(entries: readonly CostEntry[], bills: readonly Bill[]): CostEntry[] {
  const billsByNumber = groupBy(exportedBills(bills), bill => docNumber(bill.invoice_number));
  const isBilled = (entry: CostEntry) => billsByNumber.get(docNumber(entry.invoice_number))?.some(bill => isSameBill(entry, bill));
  return entries.filter(entry => isActualCostEntry(entry) && !isBilled(entry));
}

/** In whole cents, so that the parts add up to the total as they are written. */
function amounts(beforeTax: number, taxAmount: unknown) {
  const [subtotal, tax] = [roundCents(beforeTax), roundCents(taxAmount)];
  return { subtotal, tax, total: roundCents(subtotal + tax) };
}

/** A claim's gross amount includes its tax. */
export const claimAmounts = (claim: Claim) => ({
  ...amounts(claimNetOfTax(claim), claim.tax_amount),
  holdback: roundCents(claim.holdback_amount),
});

export const billAmounts = (bill: Bill) => amounts(num(bill.amount), bill.tax_amount);
