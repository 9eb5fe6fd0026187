import type { QuoteItem } from '../../../../contract/bids.ts';
import { TAX_NAME, withPlainTaxNames } from '../../../../rules/billing/tax-names.ts';
import { addMoney, sumMoney } from '../../../../rules/values/money.ts';

/** Used only after a "$" or a separator, so that blanks between groups of three digits belong to the amount: "$79 000.00". */
const DIGITS = String.raw`(\d{1,3}(?:[ \u00a0\u202f]\d{3})+(?:[.,]\d{1,2})?|,*\d[\d,]*(?:\.\d{1,2})?)`;
const AMOUNT = `${DIGITS}$`;

/** "12 500,00 $" and "$12,500 CAD", but not the end of "1.500,00 $" or of "sheet A101 CAD" */
const CURRENCY_AFTER = new RegExp(String.raw`(?<![A-Za-z]|\d[.,]?)(?:\$\s*)?${DIGITS}\s*(?:\$|CAD)$`);
/** "$22,000 + HST" */
const PLUS_TAX = new RegExp(String.raw`(?<=\d\s*(?:\$|CAD)?)\s*(?:\+|plus)\s*(?:tax(?:es)?|${TAX_NAME})\.?$`, 'i');
/** "(500.00)" in a column of its own is a credit, as is "($500)" after a gap; "(2)" is a quantity or a footnote. */
const IN_BRACKETS = new RegExp(String.raw`(?<=[\t|]\s*|\s\s(?=.*\$))\$?\s*\((?!\d\d?\))\$?${DIGITS}\s*\$?\)$`);

/** "-$500", "$-500", or "-500" in a column of its own. A dash that stands apart or touches the description is only a separator. */
const CREDIT = new RegExp(String.raw`(?:[\s|]-\$|\$-|[\t|]\s*-)${AMOUNT}`, 'g');

/** The ways in which a line ends in an amount, in the order in which they are tried. */
const AMOUNT_FORMS = [
  // After a tab, a bar or a comma that does not group digits.
  new RegExp(String.raw`(?:[\t|]|(?<!\d),|,(?!\d))\s*\$?${AMOUNT}`, 'g'),
  new RegExp(String.raw`\$\s*${AMOUNT}`, 'g'),
  // A bare number counts only with its cents: "Item 5,000" may be a quantity.
  /\s+(,*\d[\d,]*\.\d{2})$/g,
];

/** Only the end of a line is searched, so that a huge pasted line cannot stall the window. */
const SEARCHED_LENGTH = 120;

const SUM_OR_TAX = `(?:(?:sub|sous|grand|bid|quote|tender|contract)[ -]?)?total|(?:sales )?tax(?:es)?|${TAX_NAME}`;
const BEFORE_TAX = 'plus|add|applicable|harmonized|provincial|goods and services';
const QUALIFIER = 'contract|tender|lump|sum|costs?|price|amount|bid|quote|before|plus|[ei][xn]cl(?:uding)?';
/** Sums and taxes are not scope, and would count twice: "Plus 13% HST", "Total price (excl. HST)", but not "Total station survey". */
const SUMMARY_LINE = new RegExp(`^[^a-z]*(?:(?:${BEFORE_TAX})[^a-z]+)*(?:${SUM_OR_TAX})(?:[^a-z]|${SUM_OR_TAX}|${QUALIFIER})*$`, 'i');

/** A comma before the last one or two digits cannot group thousands: "1500,50" has cents. */
const readAmount = (text: string) => Number(text.replace(/(?<=\d),(\d{1,2})$/, '.$1').replace(/[,\s]/g, ''));

function readLine(text: string): QuoteItem {
  const typed = text.trim();
  // The currency comes first, so that "12 500,00 $" alone in its line does not lose its 12 as an item number.
  const end = typed.slice(-SEARCHED_LENGTH).replace(PLUS_TAX, '').replace(CURRENCY_AFTER, '$$$1').replace(IN_BRACKETS, '-$$$1');
  const line = (typed.slice(0, -SEARCHED_LENGTH) + end).replace(/^\d+[.):\s]+/, '').replace(/^[-•*]\s*/, '');
  for (const form of [CREDIT, ...AMOUNT_FORMS]) {
    form.lastIndex = Math.max(0, line.length - SEARCHED_LENGTH);
    const match = form.exec(line);
    if (!match) continue;
    const amount = readAmount(match[1]!);
    return { desc: line.slice(0, match.index).trim() || line, amount: form === CREDIT ? -amount : amount };
  }
  return { desc: line, amount: null };
}

/**
 * The line items of a quote that was pasted as plain text, one to a line. A total is also recognised by its amount, when it is the sum of
 * all lines above it or of its section. A total with no price above it is the price itself, unless its breakdown follows.
 */
export function parseQuoteText(text: string): QuoteItem[] {
  const items: QuoteItem[] = [];
  let price: QuoteItem | undefined;
  let [sum, sectionSum] = [0, 0];
  for (const item of text.split('\n').map(readLine)) {
    if (item.desc.length < 2) continue;
    const isSummary = SUMMARY_LINE.test(withPlainTaxNames(item.desc));
    if (item.amount && /total/i.test(item.desc) && (isSummary || [sum, sectionSum].includes(item.amount))) {
      if (items.every(({ amount }) => amount === null)) price ??= item;
      sectionSum = 0;
      continue;
    }
    if (!isSummary) items.push(item);
    sum = addMoney(sum, item.amount);
    sectionSum = addMoney(sectionSum, item.amount);
  }
  const breakdowns = [sum, sumMoney(items.map(({ amount }) => amount))];
  return price && !breakdowns.includes(price.amount!) ? [...items, price] : items;
}
