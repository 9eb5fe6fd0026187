/** Tells the lines of a bill, a quote or a list of quantities from the rows that add them up and from their taxes. */
import { searchable } from '../values/values.ts';
import { TAX_NAME, withPlainTaxNames } from './tax-names.ts';

const words = (...lists: string[]) => new Set(lists.flatMap(list => list.toLowerCase().split(/[ |]/)));
const TAXES = words(TAX_NAME, 'tax taxes taxe');
const OF_TAXES = words(
  'sales provincial federal state county city applicable additional extra all number estimated charged payable',
  'vente harmonisee quebec produits services sur les applicables sus',
);
/** Words that tell whether a price includes its tax: "HST included", "before tax". */
const NOTES = words(
  'plus add and before after with without not excl excluded excluding exclusive inc incl included including includes inclusive',
  'avant hors avec excluant incluant incluses comprises',
);
const SUMS = words('total totals subtotal net due owing', 'totaux payer');
/** Beside one of `SUMS` these name a sum, such as "Total price". Alone, as in "Lump sum price", they name a price that can be a line. */
const OF_SUMS = words(
  'sub grand lump sum price prices cost costs amount balance invoice bill bid quote quotation tender contract order base this the our cad',
  'sous general partiel montant prix cout solde facture soumission contrat',
);

/** What a text names, if it consists only of words for sums and taxes. Words of one or two letters, as in "HST (ON)", are ignored. */
export function namedBy(text: string): 'sum' | 'price' | 'tax' | 'note on tax' | undefined {
  const found = searchable(withPlainTaxNames(text)).match(/[a-z]{3,}/g) ?? [];
  const name = found.join(' ');
  const has = (list: ReadonlySet<string>) => found.some(word => list.has(word));
  const isOnly = (part: string, ...lists: ReadonlySet<string>[]) => part.split(' ').every(word => lists.some(list => list.has(word)));
  if (/^\w+ rate$/.test(name) && has(TAXES)) return 'sum';
  // "Plus HST", "Total tax" and "Tax amount", but not "Total plus HST"
  if (has(TAXES) && isOnly(name.replace(/^(plus|add|total) | (amount|total)$/g, ''), TAXES, OF_TAXES)) return 'tax';
  if (has(TAXES) && isOnly(name, TAXES, OF_TAXES, NOTES)) return 'note on tax';
  if (!isOnly(name, SUMS, OF_SUMS, ...(has(TAXES) ? [TAXES, OF_TAXES, NOTES] : []))) return undefined;
  if (has(SUMS)) return 'sum';
  // "Base" can be gravel, and "Invoice 1045" is one of several.
  return found.length > 1 ? 'price' : undefined;
}

export interface ListedRow {
  /** Empty if it has none. */
  name: string;
  /** The price or quantity that sums add up. */
  amount: number;
  hasUnitPrice?: boolean;
}

type RowKind = 'line' | 'sum' | 'tax';

/** Adds up the rows of a section, or of the whole list. */
class Section {
  lines = 0;
  taxes = 0;
  count = { line: 0, sum: 0, tax: 0 };
  add(kind: RowKind, amount: number): void {
    if (kind === 'line') this.lines += amount;
    if (kind === 'tax') this.taxes += amount;
    if (amount !== 0) this.count[kind]++;
  }
  /** Within a cent for each row, since a workbook adds up amounts that are not rounded. */
  isSummedBy(amount: number, leastLines: number): boolean {
    const { line, tax } = this.count;
    const isSum = (sum: number, rows: number) => Math.abs(sum - amount) < 0.01 * rows + 0.001;
    if (amount === 0 || line === 0) return false;
    return (line >= leastLines && isSum(this.lines, line)) || (tax > 0 && isSum(this.lines + this.taxes, line + tax));
  }
}

/**
 * What each row is: by its name, else by its amount. In doubt it is a line. A line too many is seen and removed; one too few costs money.
 */
export function kindsOfRows(rows: readonly ListedRow[]): RowKind[] {
  const kinds: RowKind[] = [];
  const all = new Section();
  let section = new Section();
  let taxesBelowLine = new Section();
  let lastLine: ListedRow | undefined;
  let price: ListedRow | undefined;
  for (const row of rows) {
    const { name, amount } = row;
    const named = namedBy(name);
    const isTotal = /\b(sub|sous)?totals?\b(?! station)|^sub\W*$/i.test(name);
    const isTax = named === 'tax' || (named === 'note on tax' && kinds.at(-1) === 'sum');
    // "Total tax" and "HST included" can repeat the taxes above them. "Total + HST" is as much as the lines, which no tax is.
    const mayBeSum = isTax && (isTotal || named === 'note on tax');
    const isNamedSum = named === 'sum' || (mayBeSum && Math.abs(amount) >= Math.abs(all.lines));
    let kind: RowKind = 'line';
    if (isTax && taxesBelowLine.isSummedBy(amount, mayBeSum ? 1 : 2)) {
      kind = 'sum';
    } else if ((isNamedSum || named === 'price') && amount !== 0 && !lastLine) {
      price = row;
    } else if (isNamedSum || isTax) {
      kind = isNamedSum ? 'sum' : 'tax';
    } else if (!row.hasUnitPrice) {
      // With any other name, such as "Please pay", it can only be a sum that holds taxes.
      const leastLines = isTotal || (!name && lastLine?.hasUnitPrice) ? 1 : name && named !== 'price' ? Infinity : 2;
      if (all.isSummedBy(amount, leastLines) || section.isSummedBy(amount, leastLines)) kind = 'sum';
    }
    kinds.push(row === price ? 'sum' : kind);
    for (const part of [all, section]) part.add(kind, amount);
    if (isNamedSum || kind === 'sum') section = new Section();
    if (kind === 'tax') taxesBelowLine.add('line', amount);
    if (kind === 'line' && amount !== 0) [taxesBelowLine, lastLine] = [new Section(), row];
  }
  // A total with nothing above it is the price itself, unless its breakdown follows. It counts as a line in `all`, with its breakdown. Below
  // "Lump sum price", which can be a line, one other line of the same amount is no breakdown.
  if (price && !all.isSummedBy(2 * price.amount, namedBy(price.name) === 'price' ? 3 : 2)) kinds[rows.indexOf(price)] = 'line';
  return kinds;
}

/** Separates the lines of a list from its sums and taxes. */
export function withoutSumsAndTaxes<Row>(rows: readonly Row[], listed: (row: Row) => ListedRow): { lines: Row[]; leftOut: ListedRow[] } {
  const kinds = kindsOfRows(rows.map(listed));
  return {
    lines: rows.filter((_, index) => kinds[index] === 'line'),
    leftOut: rows.filter((_, index) => kinds[index] !== 'line').map(listed),
  };
}

/** Tells the user which rows were left out; undefined if they have no amounts. */
export function leftOutText(rows: readonly ListedRow[], write: (amount: number) => string): string | undefined {
  const named = rows.filter(({ amount }) => amount !== 0).map(({ name, amount }) => `${name.trim() || '(no name)'} ${write(amount)}`);
  return named.length > 0 ? `Left out: ${named.join(', ')}` : undefined;
}
