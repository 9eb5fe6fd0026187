import type { QuoteItem } from '../../../../contract/bids.ts';

const AMOUNT = String.raw`(,*\d[\d,]*(?:\.\d{1,2})?)$`;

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

const SUM_OR_TAX = '(?:sub[ -]?|grand )?total|tax(?:es)?|[hgpq]st';
const QUALIFIER = 'price|amount|bid|quote|before|plus|[ei][xn]cl(?:uding)?';
/** Sums and taxes are not scope, and would count twice: "HST (13%)", "Total price (excl. HST)", but not "Total station survey". */
const SUMMARY_LINE = new RegExp(`^(?:${SUM_OR_TAX})(?:[^a-z]|${SUM_OR_TAX}|${QUALIFIER})*$`, 'i');

/** A comma before the last one or two digits cannot group thousands: "1500,50" has cents. */
const readAmount = (text: string) => Number(text.replace(/(?<=\d),(\d{1,2})$/, '.$1').replaceAll(',', ''));

function readLine(text: string): QuoteItem {
  const line = text
    .trim()
    .replace(/^\d+[.):\s]+/, '')
    .replace(/^[-•*]\s*/, '');
  for (const form of [CREDIT, ...AMOUNT_FORMS]) {
    form.lastIndex = Math.max(0, line.length - SEARCHED_LENGTH);
    const match = form.exec(line);
    if (!match) continue;
    const amount = readAmount(match[1]!);
    return { desc: line.slice(0, match.index).trim() || line, amount: form === CREDIT ? -amount : amount };
  }
  return { desc: line, amount: null };
}

/** The line items of a quote that was pasted as plain text, one to a line. */
export const parseQuoteText = (text: string): QuoteItem[] =>
  text
    .split('\n')
    .map(readLine)
    .filter(({ desc }) => desc.length >= 2 && !SUMMARY_LINE.test(desc));
