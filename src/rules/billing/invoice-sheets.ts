import { provinceOfTax } from '../law/tax.ts';
import { roundMoney, subtractMoney, sumMoney } from '../values/money.ts';
import { cellNumber } from '../values/read-number.ts';
import { type ExtractedInvoice, emptyInvoice, type InvoiceLine, normaliseInvoiceDate } from './invoice-reading.ts';
import { TAX_NAME, withPlainTaxNames } from './tax-names.ts';

/** The column headings recognised for each field. */
const INVOICE_HEADER_SYNONYMS = {
  invoice: ['invoice', 'invoice number', 'invoice #', 'inv #', 'inv no'],
  date: ['date', 'invoice date', 'inv date'],
  vendor: ['vendor', 'supplier', 'company', 'from', 'billed by'],
  amount: ['amount', 'subtotal', 'sub total', 'price', 'cost', 'net amount', 'invoice amount'],
  tax: ['tax', 'hst', 'gst', 'pst', 'tax amount', 'hst amount', 'gst amount', 'vat'],
  description: ['description', 'details', 'item', 'service', 'notes', 'memo'],
  qty: ['qty', 'quantity', 'units'],
  unit: ['unit', 'uom'],
  unitCost: ['unit cost', 'unit price', 'rate', 'unit rate', 'price each'],
  total: ['total', 'line total', 'total amount', 'invoice total', 'ext', 'extension'],
};
export type InvoiceColumn = keyof typeof INVOICE_HEADER_SYNONYMS;

const SYNONYMS = Object.entries(INVOICE_HEADER_SYNONYMS)
  .flatMap(([column, names]) => names.map(name => ({ column: column as InvoiceColumn, name })))
  .sort((a, b) => b.name.length - a.name.length);

/** Whether a line's total includes its tax: by the tax rates, else by the line's price, from which a discount or rounding also differs. */
function holdsTax(total: number, tax: number, price: number): boolean {
  const [isIncluded, isApart] = [total - tax, total].map(net => provinceOfTax(tax, net) !== undefined);
  return isIncluded === isApart ? Math.abs(total - price - tax) < Math.abs(total - price) : isIncluded!;
}

/** The longest match wins: "Invoice Date" is a date, and "Unit Price" is not the invoice amount. */
export function matchInvoiceHeader(header: string): InvoiceColumn | undefined {
  const lowerHeader = header.toLowerCase();
  return SYNONYMS.find(({ name }) => lowerHeader.includes(name))?.column;
}

export type SheetCell = string | number;
export type SheetRow = Record<string, SheetCell>;

/** Total rows below the invoice lines. */
const SUM = /^((sub|sous|grand|invoice)?[\s-]*total( due)?|(amount|balance) due)\W*(CAD\W*)?$/i;
/** "Total Labour" and "Solde dû" are sums if their amount is one: "Total station rental" is not. */
const PERHAPS_SUM = /total|\bdue\b|solde/i;
const TAX = /^([ghpqr]st|(sales )?tax(es)?)\b[^a-z]*$/i;
/** Sought only in the cell that names the row: "TVH" may be its supplier. */
const FRENCH_TAX = new RegExp(`^(${TAX_NAME})\\b[^a-z]*$`, 'i');
/** The heading of one of two taxes that are added up, such as "GST" and "PST (7%)", but not "PST #". */
const ONE_OF_TWO_TAXES = /^[gpqr]st( amount|[^a-z#]*)$/i;
/** "13%", a date, a cost code and a tax registration number are no amounts. */
const FIGURE = /^[-−+$(\s]*[\d.,\s]*(e[-+]\d+)?[$)\s]*(CAD)?$/i;

/** Null when there is none at all. */
function sumOfFigures(figures: readonly (number | undefined)[]): number | null {
  const found = figures.filter(figure => figure !== undefined);
  return found.length > 0 ? sumMoney(found) : null;
}

export function extractInvoiceFromRows(headers: readonly string[], rows: readonly SheetRow[]): ExtractedInvoice {
  const columns = new Map<InvoiceColumn, string>();
  const matched = headers.map(matchInvoiceHeader);
  // Beside a quantity a bare "Price" or "Cost" is that of one unit.
  const pricesUnits = matched.includes('qty') && !matched.includes('unitCost');
  for (const [index, header] of headers.entries()) {
    const column = pricesUnits && matched[index] === 'amount' && /price|cost/i.test(header) ? 'unitCost' : matched[index];
    if (column && !columns.has(column)) columns.set(column, header);
  }
  const cell = (row: SheetRow | undefined, header = '') => String(row?.[header] ?? '').trim();
  const text = (row: SheetRow | undefined, column: InvoiceColumn) => cell(row, columns.get(column));
  const numberIn = (typed: string) => (typed && FIGURE.test(typed) ? cellNumber(typed) : undefined);
  const figure = (row: SheetRow, column: InvoiceColumn) => numberIn(text(row, column));
  const separateTaxes = headers.filter(header => ONE_OF_TWO_TAXES.test(header));
  const taxColumns = separateTaxes.length > 1 ? separateTaxes : [columns.get('tax')];
  const taxesOf = (row: SheetRow) => taxColumns.map(header => numberIn(cell(row, header)));
  /** As the sheet shows it, with or without the line's tax. */
  const totalOf = (row: SheetRow) => figure(row, 'total') ?? priceOf(row);
  const quantityOf = (row: SheetRow) => figure(row, 'qty') || 1;
  const unitCostOf = (row: SheetRow) => figure(row, 'unitCost') ?? figure(row, 'amount') ?? 0;
  const priceOf = (row: SheetRow) => figure(row, 'amount') ?? roundMoney(quantityOf(row) * unitCostOf(row));
  const lineOf = (row: SheetRow): InvoiceLine => {
    const [total, taxAmount] = [totalOf(row), sumMoney(taxesOf(row))];
    return {
      description: text(row, 'description'),
      qty: quantityOf(row),
      unit: text(row, 'unit') || 'ea',
      unitCost: unitCostOf(row),
      amount: holdsTax(total, taxAmount, priceOf(row)) ? subtractMoney(total, taxAmount) : total,
      taxAmount,
    };
  };

  const [head] = rows;
  // A list of several invoices gives its first.
  const own = rows.filter(row => ['', text(head, 'invoice')].includes(text(row, 'invoice')));
  const named = (row: SheetRow, pattern: RegExp) => Object.values(row).some(cell => pattern.test(String(cell).trim()));
  const label = (row: SheetRow) =>
    withPlainTaxNames(
      [text(row, 'description'), ...Object.values(row)].map(cell => String(cell).trim()).find(cell => /[a-z]/i.test(cell)) ?? '',
    );
  const taxes = own.filter(row => named(row, TAX) || FRENCH_TAX.test(label(row)));
  const separateTax = sumMoney(taxes.map(totalOf));
  let [sumAbove, sectionSum, isItemized] = [0, 0, false];
  const lines = own.filter(row => {
    if (taxes.includes(row)) return false;
    const amount = totalOf(row);
    const isPerhapsSum = PERHAPS_SUM.test(label(row));
    // Within a dollar, since a workbook adds up amounts that are not rounded. A summary may price its sections only.
    const isSumAbove = isItemized && [sumAbove, sectionSum, sumAbove + separateTax].some(sum => Math.abs(sum - amount) < 1);
    if (named(row, SUM) || (isPerhapsSum && amount && isSumAbove)) {
      sectionSum = 0;
      return false;
    }
    isItemized ||= !isPerhapsSum && amount !== 0;
    sumAbove += amount;
    sectionSum += amount;
    return true;
  });
  const lineTaxes = lines.flatMap(taxesOf);
  // Tax rows below a tax column only add it up.
  const isRepeated = separateTax !== 0 && separateTax === sumMoney(lineTaxes);
  const lineItems = lines.map(lineOf).filter(line => line.description || line.amount > 0);
  return {
    ...emptyInvoice(),
    invoiceNumber: text(head, 'invoice'),
    invoiceDate: normaliseInvoiceDate(text(head, 'date')),
    vendor: text(head, 'vendor'),
    description: text(head, 'description') || (lineItems[0]?.description ?? ''),
    amount: sumMoney(lineItems.map(line => line.amount)),
    taxAmount: sumOfFigures([...lineTaxes, ...(isRepeated ? [] : taxes.map(totalOf))]),
    lineItems,
  };
}
