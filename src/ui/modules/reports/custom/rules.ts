import { exactDateAndTime, plainDate, storedMoment } from '../../../../rules/values/dates.ts';
import { dollars, formatPct1, formatQuantity } from '../../../../rules/values/money.ts';
import { readNumber } from '../../../../rules/values/read-number.ts';
import { isNothing } from '../../../../rules/values/values.ts';
import type { Cell } from '../../../kit/data/cell.ts';

export type FieldType = 'text' | 'number' | 'currency' | 'percent' | 'date' | 'datetime';

export interface ReportField {
  key: string;
  label: string;
  type: FieldType;
  /** The value is taken from the first of these columns that is not empty. */
  columns: string[];
}

export interface Filter {
  field: string;
  op: string;
  value: string;
  /** The upper bound of `between`. */
  value2: string;
}

export interface ReportQuery {
  sourceKey: string;
  /** In column order. */
  selectedFields: string[];
  filters: Filter[];
  /** Empty: the order of the source. */
  sortField: string;
  sortDir: 'asc' | 'desc';
  rowLimit: number;
}

export interface CustomReportDefinition extends ReportQuery {
  id: number;
  name: string;
}

export const FIRST_QUERY: ReportQuery = {
  sourceKey: 'projects',
  selectedFields: ['name', 'client', 'status', 'contract_value'],
  filters: [],
  sortField: '',
  sortDir: 'asc',
  rowLimit: 100,
};

export const ROW_LIMITS = [10, 25, 50, 100, 250, 500, 1000];

const EQUALITY = { equals: '=', not_equals: '≠' };
const NUMERIC = { ...EQUALITY, gt: '>', lt: '<', gte: '≥', lte: '≤' };
const TEMPORAL = { after: 'after', before: 'before', between: 'between' };

/** Labels by operator, in the order of the chooser. */
export const filterOperatorsByType: Record<FieldType, Record<string, string>> = {
  text: { contains: 'contains', ...EQUALITY, starts_with: 'starts with' },
  number: NUMERIC,
  currency: NUMERIC,
  percent: NUMERIC,
  date: { ...EQUALITY, ...TEMPORAL },
  datetime: TEMPORAL,
};

/** Starts with the first operator of the field's type. */
export const newFilter = ({ key, type }: ReportField): Filter => ({
  field: key,
  op: Object.keys(filterOperatorsByType[type])[0]!,
  value: '',
  value2: '',
});

export const isNumeric = ({ type }: ReportField): boolean => filterOperatorsByType[type] === NUMERIC;

export function fieldValue({ columns }: ReportField, row: object): Cell {
  const values = row as Record<string, Cell>;
  return values[columns.find(column => !isNothing(values[column])) ?? columns[0]!];
}

/** "1,000,000" and "$500" are read as in any other field. An empty bound is 0, and nothing passes one that is no number. */
const typedNumber = (bound: string) => Number(readNumber(bound));

const TESTS: Record<string, (cell: string, bound: string) => boolean> = {
  contains: (cell, bound) => cell.includes(bound),
  equals: (cell, bound) => cell === bound,
  not_equals: (cell, bound) => cell !== bound,
  starts_with: (cell, bound) => cell.startsWith(bound),
  gt: (cell, bound) => Number(cell) > typedNumber(bound),
  lt: (cell, bound) => Number(cell) < typedNumber(bound),
  gte: (cell, bound) => Number(cell) >= typedNumber(bound),
  lte: (cell, bound) => Number(cell) <= typedNumber(bound),
  after: (cell, bound) => cell > bound,
  before: (cell, bound) => cell < bound,
};

/** Dates compare as texts. An empty cell fails every filter but an unfinished `between`. */
export function matchesFilter(cell: Cell, op: string, value = '', value2 = ''): boolean {
  if (op === 'between' && (!value || !value2)) return true;
  if (isNothing(cell)) return false;
  const text = String(cell);
  if (op === 'between') return value <= text && text <= value2;
  return TESTS[op]?.(text.toLowerCase(), String(value).toLowerCase()) ?? true;
}

const collator = new Intl.Collator();

/** Missing values go last in both directions. */
function compareCells(a: Cell, b: Cell, direction: 1 | -1): number {
  const [lacksA, lacksB] = [a, b].map(cell => Number(cell === null || cell === undefined)) as [number, number];
  if (lacksA || lacksB) return lacksA - lacksB;
  return direction * (typeof a === 'number' && typeof b === 'number' ? a - b : collator.compare(String(a), String(b)));
}

/** The rows that the preview, the CSV file and the printout show, and how many there are without the row limit. */
export function previewRows(rows: readonly object[], fields: readonly ReportField[], query: ReportQuery) {
  const fieldNamed = (key: string) => fields.find(field => field.key === key);
  let kept = [...rows];
  for (const { field: key, op, value, value2 } of query.filters) {
    const field = fieldNamed(key);
    if (field && op) kept = kept.filter(row => matchesFilter(fieldValue(field, row), op, value, value2));
  }
  const sortBy = fieldNamed(query.sortField);
  if (sortBy) kept.sort((a, b) => compareCells(fieldValue(sortBy, a), fieldValue(sortBy, b), query.sortDir === 'desc' ? -1 : 1));
  return { rows: kept.slice(0, query.rowLimit), outOf: kept.length };
}

const FALLBACK_COLUMNS = 6;

/** The selected keys that exist in the source, or its first six fields if none does. */
export function fitColumns(selected: readonly string[], fields: readonly ReportField[]): string[] {
  const keys = fields.map(field => field.key);
  const kept = selected.filter(key => keys.includes(key));
  return kept.length > 0 ? kept : keys.slice(0, FALLBACK_COLUMNS);
}

/** Older columns can hold any text, which is shown as it is. */
export function formatCellValue(value: Cell, type: FieldType): string {
  if (isNothing(value)) return '';
  const text = String(value);
  if (type === 'date') return plainDate(text);
  if (type === 'datetime') {
    const moment = storedMoment(text);
    return Number.isNaN(moment.getTime()) ? text : exactDateAndTime(moment);
  }
  if (type === 'text' || !Number.isFinite(Number(value))) return text;
  if (type === 'currency') return dollars(value, 0, 3);
  return type === 'percent' ? formatPct1(Number(value)) : formatQuantity(value);
}
