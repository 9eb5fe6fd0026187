import type { BudgetWarning } from '../../../../contract/cost.ts';
import type { ExtractedInvoice, InvoiceLine } from '../../../../rules/billing/invoice-reading.ts';
import { roundMoney, share, sumMoney } from '../../../../rules/values/money.ts';
import { normalized, num, sumOf } from '../../../../rules/values/values.ts';
import { ACTUAL_COST_CATEGORIES } from '../choices.ts';
import type { CostEntry } from '../commands.ts';

export const isActualCategory = (entry: CostEntry): boolean => ACTUAL_COST_CATEGORIES.includes(normalized(entry.category));

/** "AC (Direct)": narrower than the actual cost of every other figure, which follows `isActualCostEntry`. */
export const directActualCost = (entries: readonly CostEntry[]): number =>
  sumOf(entries, entry => (isActualCategory(entry) && ['approved', 'paid'].includes(normalized(entry.status)) ? num(entry.amount) : 0));

/** Undefined when the name or the percentage is missing. */
export function budgetWarningText({ code, label, pct, level }: BudgetWarning): string | undefined {
  const names = [...new Set([code.trim(), label.trim()])].filter(Boolean);
  if (names.length === 0 || !Number.isFinite(pct)) return undefined;
  const name = names.length === 2 ? `${names[0]} (${names[1]})` : names[0];
  return level === 'critical' ? `${name} is OVER budget at ${pct}%` : `${name} is at ${pct}% of budget`;
}

/**
 * One entry for each line of an uploaded cost sheet that has a price; without any amount, one for each line, to be priced by the user. An
 * amount that was corrected in the review belongs to no line in particular: the whole document becomes one entry.
 */
export function entriesOfDocument(document: ExtractedInvoice): Partial<CostEntry>[] {
  const { lineItems, taxAmount } = document;
  const isSumOfLines = lineItems.length > 0 && document.amount === sumMoney(lineItems.map(line => line.amount));
  const priced = lineItems.filter(line => line.amount !== 0);
  const lines: readonly (InvoiceLine | ExtractedInvoice)[] = isSumOfLines ? (priced.length > 0 ? priced : lineItems) : [document];
  // The reviewed tax goes to the lines that bear it.
  const key = lines.some(line => line.taxAmount) ? 'taxAmount' : 'amount';
  const sum = sumOf(lines, line => num(line[key]));
  const weights = lines.map(line => num(line[key]) / sum);
  const taxes = share(num(taxAmount), weights);
  return lines.map((line, index) => {
    // The review shows the texts and the date of the first of them.
    const reviewed = (key: 'description' | 'vendor' | 'invoiceNumber' | 'invoiceDate') =>
      line[key] === lines[0]![key] ? document[key] : line[key];
    const entry_date = reviewed('invoiceDate');
    return {
      description: reviewed('description') || document.description,
      amount: roundMoney(line.amount),
      vendor: reviewed('vendor'),
      invoice_number: reviewed('invoiceNumber'),
      ...(entry_date && { entry_date }),
      // Without one, the form adds the tax of the province.
      tax_amount: taxAmount === null ? undefined : taxes[index],
    };
  });
}
