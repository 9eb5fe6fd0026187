import type { BudgetWarning } from '../../../../contract/cost.ts';
import type { ExtractedInvoice } from '../../../../rules/billing/invoice-reading.ts';
import { federalReturnRate, getTaxRate } from '../../../../rules/law/tax.ts';
import { roundMoney } from '../../../../rules/values/money.ts';
import { normalized, num, sumOf } from '../../../../rules/values/values.ts';
import { ACTUAL_COST_CATEGORIES } from '../choices.ts';
import type { CostEntry } from '../commands.ts';

export const isActualCategory = (entry: CostEntry): boolean => ACTUAL_COST_CATEGORIES.includes(normalized(entry.category));

/** "AC (Direct)": narrower than the actual cost of every other figure, which follows `isActualCostEntry`. */
export const directActualCost = (entries: readonly CostEntry[]): number =>
  sumOf(entries, entry => (isActualCategory(entry) && ['approved', 'paid'].includes(normalized(entry.status)) ? num(entry.amount) : 0));

/** Splits a typed amount into cost and sales tax. No tax is added to a credit, but tax that it includes is split off. */
export function splitTypedAmount(typed: number, taxIncluded: boolean | undefined, province: string): { net: number; tax: number } {
  const rate = getTaxRate(province);
  if (!taxIncluded) return { net: typed, tax: typed > 0 ? roundMoney(typed * rate) : 0 };
  const net = roundMoney(typed / (1 + rate));
  return { net, tax: roundMoney(typed - net) };
}

/**
 * Only the federal part of the tax is recovered on the GST/HST return, so PST, RST and QST are stored separately. A tax that is just the
 * GST on the cost, as on exempt labour, holds none of them.
 */
export function taxParts(tax: number, net: number, province: string) {
  const federalRate = federalReturnRate(province);
  const isFederalAlone = Math.abs(tax - net * federalRate) < 0.015;
  const tax_amount_gst_hst = isFederalAlone ? tax : roundMoney((tax * federalRate) / getTaxRate(province));
  return { tax_amount: tax, tax_amount_gst_hst, tax_amount_pst: roundMoney(tax - tax_amount_gst_hst) };
}

/** Undefined when the name or the percentage is missing. */
export function budgetWarningText({ code, label, pct, level }: BudgetWarning): string | undefined {
  const names = [...new Set([code.trim(), label.trim()])].filter(Boolean);
  if (names.length === 0 || !Number.isFinite(pct)) return undefined;
  const name = names.length === 2 ? `${names[0]} (${names[1]})` : names[0];
  return level === 'critical' ? `${name} is OVER budget at ${pct}%` : `${name} is at ${pct}% of budget`;
}

/**
 * One entry for each line of an uploaded cost sheet that has a price, or one for the whole document. Without any amount, there is one for
 * each line, to be priced by the user.
 */
export function entriesOfDocument(document: ExtractedInvoice): Partial<CostEntry>[] {
  const priced = document.lineItems.filter(line => line.amount !== 0);
  const unpriced = document.amount ? [] : document.lineItems;
  const lines = [priced, unpriced, [document]].find(found => found.length > 0)!;
  return lines.map(line => ({
    description: line.description || document.description,
    amount: line.amount,
    vendor: document.vendor,
    invoice_number: document.invoiceNumber,
    ...(document.invoiceDate && { entry_date: document.invoiceDate }),
    tax_amount: line.taxAmount,
  }));
}
