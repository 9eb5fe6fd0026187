import { provinceOfTax } from '../law/tax.ts';
import { roundMoney, subtractMoney, sumMoney } from '../values/money.ts';
import { cellNumber } from '../values/read-number.ts';
import { type ExtractedInvoice, emptyInvoice, type InvoiceLine, normaliseInvoiceDate } from './invoice-reading.ts';
import { TAX_NAME, withPlainTaxNames } from './tax-names.ts';

/** What stands beside the amounts that were charged: other bills, budgets and cost codes. No cost may be taken from them. */
const NOT_CHARGED = /\b(contract|previous(ly)?|completed?|to date|budget(ed)?|codes?(?! (amount|total|desc)))\b/i;
/** Costs only where nothing else is priced: beside "Actual" they are a plan. */
const ESTIMATE = /\best(\.|imated?\b)/i;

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
function synonymIn(header: string) {
  const lowerHeader = header.toLowerCase();
  return SYNONYMS.find(({ name }) => lowerHeader.includes(name) && !NOT_CHARGED.test(header));
}
export const matchInvoiceHeader = (header: string): InvoiceColumn | undefined => synonymIn(header)?.column;

export type SheetCell = string | number;
export type SheetRow = Record<string, SheetCell>;

/** Known headings in a row of a sheet; none unless one is a price. */
function headingsIn(cells: readonly SheetCell[]): number {
  const columns = new Set(cells.flatMap(cell => matchInvoiceHeader(String(cell)) ?? []));
  return columns.has('amount') || columns.has('total') || columns.has('unitCost') ? columns.size : 0;
}

/** The row with the headings: a title or a letterhead can stand above it. Otherwise it is the first. */
export function findHeadings(lines: readonly (readonly SheetCell[])[]): number {
  const headings = lines.slice(0, 30).map(headingsIn);
  return Math.max(0, headings.indexOf(Math.max(...headings, 2)));
}

/** "GST/HST", "Plus HST" and "HST 13% (123456789 RT0001)", but not "PST exempt labour" or "Tax certificate". */
const TAX = new RegExp(`^\\W*((plus|add|total) )?(${TAX_NAME}|(sales )?tax(es)?)\\b(?!.*\\b(?!sales|number)[a-z]{4})`, 'i');
/** It is added to the GST, also when both are the same amount. */
const PROVINCIAL_TAX = /^(PST|RST|QST|TVQ)\b/i;
/** Rows below the invoice lines that are no part of them. */
const SUM = /^((sub|sous|grand|invoice)?[\s-]*total( due| owing)?|(amount|balance) (due|owing)|tax rate)\W*(CAD\W*)?$/i;
/** "Total Labour", "Sub" and a row without a name are sums if their amount is one: "Total station rental" is not. */
const PERHAPS_SUM = /^(sub\W*)?$|total|\bnet\b/i;
/** Below the total of a taxed invoice, this is no line of it. */
const PAYMENT = /\b(paid|payments?|deposit|acompte|owing|balance)\b|solde/i;
/** The heading of a tax that is added to others, such as "GST" and "PST (7%)", but not "PST #". */
const TAX_COLUMN = new RegExp(`^(${TAX_NAME})( amount|[^a-z#]*)$`, 'i');
/** "13%", a date, a cost code and a tax registration number are no amounts. */
const FIGURE = /^[-−+$(\s]*[\d.,\s]*(e[-+]\d+)?[$)\s]*(CAD)?$/i;

/** The columns of a sheet by what they hold, and those of its taxes. */
function columnsOf(allHeaders: readonly string[]) {
  const charged = allHeaders.filter(header => !ESTIMATE.test(header));
  const headers = headingsIn(charged) > 0 || charged.some(header => /\bactual\b/i.test(header)) ? charged : allHeaders;
  const columns = new Map<InvoiceColumn, string>();
  const matched = headers.map(matchInvoiceHeader);
  // Beside a quantity a bare "Price" or "Cost" is that of one unit.
  const pricesUnits = matched.includes('qty') && !matched.includes('unitCost');
  // "Description" describes a line better than "Item", and "Amount" its price better than "Cost Code".
  const closeness = (header: string) => synonymIn(header)?.name.length ?? 0;
  for (const header of [...headers].sort((a, b) => closeness(b) - closeness(a))) {
    const match = matchInvoiceHeader(header);
    const column = pricesUnits && match === 'amount' && /price|cost/i.test(header) ? 'unitCost' : match;
    if (column && !columns.has(column)) columns.set(column, header);
  }
  const namedTaxes = headers.filter(header => TAX_COLUMN.test(withPlainTaxNames(header)));
  return { columns, taxColumns: namedTaxes.length > 0 ? namedTaxes : [columns.get('tax')] };
}

/** Reads the cells of a row by their headings. */
function rowReader(headers: readonly string[]) {
  const { columns, taxColumns } = columnsOf(headers);
  const numberIn = (typed: string) => (typed && FIGURE.test(typed) ? cellNumber(typed) : undefined);
  return (row: SheetRow) => {
    const cell = (header = '') => String(row[header] ?? '').trim();
    const text = (column: InvoiceColumn) => cell(columns.get(column));
    const figure = (column: InvoiceColumn) => numberIn(text(column));
    const texts = [text('description'), ...headers.map(cell)].filter(found => !FIGURE.test(found));
    const label = withPlainTaxNames(texts.find(found => /[a-z]/i.test(found)) ?? texts[0] ?? '');
    const qty = figure('qty') || 1;
    const unitCost = figure('unitCost') ?? figure('amount') ?? 0;
    const price = figure('amount') ?? roundMoney(qty * unitCost);
    return {
      text,
      label,
      /** "Subtotal" can stand beside "Thank you!", where other rows have a number. */
      isNamed: (name: RegExp) => [label, text('qty'), text('unitCost')].some(found => name.test(found)),
      qty,
      unitCost,
      price,
      /** As the sheet shows it, with or without the line's tax. */
      total: figure('total') ?? price,
      taxes: taxColumns.flatMap(header => numberIn(cell(header)) ?? []),
    };
  };
}

/** The letterhead is what was read above the headings. */
export function extractInvoiceFromRows(
  headers: readonly string[],
  rows: readonly SheetRow[],
  letterhead: ExtractedInvoice = emptyInvoice(),
): ExtractedInvoice {
  const lineItems: InvoiceLine[] = [];
  const lineTaxes: number[] = [];
  const taxRows: number[] = [];
  /** Tax rows below a tax column only add it up. */
  const allTaxes = () => (lineTaxes.some(Boolean) ? lineTaxes : [...lineTaxes, ...taxRows]);
  let [sumAbove, sectionSum, isItemized] = [0, 0, false];
  let source = { vendor: '', invoiceNumber: '', invoiceDate: '' };
  for (const { text, label, isNamed, qty, unitCost, price, total, taxes } of rows.map(rowReader(headers))) {
    const taxAmount = sumMoney(taxes);
    const tax = total || taxAmount;
    // "HST included" below a total is the tax in it. Elsewhere it may describe a cost.
    const isPartOfTotal = sectionSum === 0 && tax / sumAbove > 0 && tax / sumAbove < 1;
    if (isNamed(TAX) || (isPartOfTotal && TAX.test(label.replace(/\bincl\w*/i, '')))) {
      // "Total tax" may add up those above it.
      if (taxRows.length === 0 || tax !== sumMoney(taxRows) || isNamed(PROVINCIAL_TAX)) taxRows.push(tax);
      continue;
    }
    const isPerhapsSum = PERHAPS_SUM.test(label);
    // Within a dollar, since a workbook adds up amounts that are not rounded. A summary may price its sections only.
    const isOneOf = (...sums: number[]) => total !== 0 && sums.some(sum => Math.abs(sum - total) < 1);
    const taxedSum = sumAbove + sumMoney(allTaxes());
    const isTotal = taxRows.length > 0 && isOneOf(taxedSum);
    if (isTotal || isNamed(SUM) || (isPerhapsSum && isItemized && isOneOf(sumAbove, sectionSum, taxedSum))) {
      sectionSum = 0;
      continue;
    }
    if (taxRows.length > 0 && sectionSum === 0 && PAYMENT.test(label)) continue;
    isItemized ||= !isPerhapsSum && total !== 0;
    sumAbove += total;
    sectionSum += total;
    lineTaxes.push(...taxes);
    // What a row leaves empty stands above it, but another vendor has another number.
    const vendor = text('vendor') || source.vendor;
    source = {
      vendor,
      invoiceNumber: text('invoice') || (vendor === source.vendor ? source.invoiceNumber : ''),
      invoiceDate: normaliseInvoiceDate(text('date')) || source.invoiceDate,
    };
    const amount = holdsTax(total, taxAmount, price) ? subtractMoney(total, taxAmount) : total;
    const description = text('description') || (amount ? label : '');
    if (description || amount) lineItems.push({ ...source, description, qty, unit: text('unit') || 'ea', unitCost, amount, taxAmount });
  }
  const line = lineItems.find(({ amount }) => amount) ?? lineItems[0] ?? emptyInvoice();
  // Lines that have their own dates are a list of costs, and above them stands only its title.
  const above = line.invoiceDate ? line : letterhead;
  const amount = sumMoney(lineItems.map(({ amount }) => amount));
  return {
    vendor: line.vendor || above.vendor,
    invoiceNumber: line.invoiceNumber || above.invoiceNumber,
    invoiceDate: above.invoiceDate,
    description: line.description,
    amount,
    taxAmount: amount && allTaxes().length > 0 ? sumMoney(allTaxes()) : null,
    lineItems,
  };
}
