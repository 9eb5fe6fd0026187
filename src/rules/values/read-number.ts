import { textOf } from './values.ts';

/** 1,234,567.89: commas between groups of three digits. */
const GROUPED = /^[-+]?[1-9]\d{0,2}(,\d{3})+(\.\d*)?$/;
/** 1234,5 and 0,125: one comma that cannot be a thousands separator. With three decimals after more than 0, as in 1234,567, it could be either. */
const DECIMAL_COMMA = /^[-+]?(\d+,(\d{0,2}|\d{4,})|0?,\d+)$/;
/** A blank between digits that does not separate thousands: "9 6" is two numbers, not 96. */
const TWO_NUMBERS = /\d\s+(?!\d{3}(?!\d))\d/;
const PLAIN = /^[-+]?(\d+\.?\d*|\.\d+)$/;
/** 9 1/2 and 3/4, as a spreadsheet writes cells that are formatted as fractions. A unit can follow, but "3/4/2026" is none. */
const FRACTION = /^(-?)(?:(\d+) +)?(\d+)\/([1-9]\d*)(?=$|\s*[a-z]+$)/i;

/** The number that a person means, ignoring "$", "%" and blanks. Null for an empty text; undefined for one that is no number, or ambiguous. */
export function readNumber(text: string, whole = false): number | null | undefined {
  const bare = text.replace(/[$%\s\u00a0\u202f]/g, '').replace('−', '-');
  if (bare === '') return null;
  if (TWO_NUMBERS.test(text)) return undefined;
  const plain = GROUPED.test(bare) ? bare.replaceAll(',', '') : DECIMAL_COMMA.test(bare) ? bare.replace(',', '.') : bare;
  if (!PLAIN.test(plain)) return undefined;
  return whole ? Math.trunc(Number(plain)) : Number(plain);
}

/** 1.250,50: points between groups of three digits before a decimal comma. */
const GROUPED_BY_POINTS = /\d{1,3}(\.\d{3})+,\d/;

/** With blanks only between groups of three digits: 2 400 in "2 400 sf", but 12 in "12 20 ft". */
const LEADING = /^-?\$?\s*[-+]?(\d{1,3}(\s\d{3}(?!\d))+([.,]\d*)?|[\d.,]*(e[-+]?\d+)?)/i;

/** The number that a cell of an imported file begins with: "1,200", "$12.50/sf", "12,5 m", "($40)" and "9 1/2" are read as meant. 0 when there is none. */
export function cellNumber(cell: unknown): number {
  if (typeof cell === 'number') return cell;
  const text = textOf(cell)
    .trim()
    .replace(GROUPED_BY_POINTS, digits => digits.replaceAll('.', '').replace(',', '.'))
    .replace(/^\$?\s*\(([$\d.,\s]+)\)$/, '-$1');
  const [, sign, whole = 0, numerator, denominator] = FRACTION.exec(text) ?? [];
  if (denominator) return Number(`${sign}${Number(whole) + Number(numerator) / Number(denominator)}`);
  const [leading] = LEADING.exec(text)!;
  const number = readNumber(text) ?? readNumber(leading) ?? Number.parseFloat(leading.replace(/[$,\s]/g, ''));
  return Number.isFinite(number) ? number : 0;
}
