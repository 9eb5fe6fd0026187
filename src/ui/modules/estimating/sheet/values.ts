/** The values that formulas work with, and how one kind turns into another. */
import { utils } from '@formulajs/formulajs';

/** Null is an empty cell. Errors are values; they are the function library's own, which it compares by identity. */
export type Value = number | string | boolean | null | Error;
/** Rows of values. A reference is always a matrix, also to one cell: SUM skips a text in a cell, but not one given directly. */
export type Matrix = Value[][];
export type Operand = Value | Matrix;
export type SheetFunction = (...args: Operand[]) => Operand;

export const errors: Record<'div0' | 'error' | 'na' | 'name' | 'nil' | 'num' | 'ref' | 'value', Error> = utils.errors;

/**
 * Thrown for a cycle, and for what a spreadsheet can work out but this sheet cannot. The cell and all that depend on it show
 * `error`. Unlike an error value it passes IFERROR, COUNT and SUMIF, which would make a wrong number of it.
 */
export class Uncomputable {
  readonly error: Error;
  constructor(error: Error) {
    this.error = error;
  }
}

export const isError = (value: unknown): value is Error => value instanceof Error;
export const toMatrix = (operand: Operand): Matrix => (Array.isArray(operand) ? operand : [[operand]]);

/** Several cells where one value is needed are an error. */
export function single(operand: Operand): Value {
  if (!Array.isArray(operand)) return operand;
  return operand.length === 1 && operand[0].length === 1 ? operand[0][0] : errors.value;
}

/** A spreadsheet counts 15 digits. What lies beyond is floating-point noise, which would round up to one more sheet of board. */
export const withoutNoise = (number: number): number => (Number.isInteger(number) ? number : Number(number.toPrecision(15)));

const DAY = 86_400_000;
const DAY_NUMBER_OF_1970 = 25_569;

/** Dates are day numbers, counted in UTC so that no time zone or clock change shifts them. */
export const dayNumberOf = (utcTime: number): number => utcTime / DAY + DAY_NUMBER_OF_1970;
export const utcDateOf = (dayNumber: number): Date => new Date((Math.floor(dayNumber) - DAY_NUMBER_OF_1970) * DAY);

export function readDate(text: string): number | undefined {
  const time = /^\d{4}-\d\d-\d\d$/.test(text) ? Date.parse(text) : Number.NaN;
  // The parser takes February 30 for a day in March.
  return Number.isNaN(time) || !new Date(time).toISOString().startsWith(text) ? undefined : dayNumberOf(time);
}

const PLAIN_NUMBER = /^[-+]?(\d+\.?\d*|\.\d+)(e[-+]?\d+)?$/i;
const FORMATTED_NUMBER = /^(-?)(\$?)((?:[1-9]\d{0,2}(?:,\d{3})+|\d+)(?:\.\d+)?|\.\d+)(%?)$/;

/** The number that a spreadsheet makes of a typed text, with the number format that it then gives the cell: "1,200", "$12.50", "8%", "($500)", a date. */
export function readEntry(typed: string): { number: number; format?: string } | undefined {
  const text = typed.trim();
  // Item 1.10 is not item 1.1.
  const [, decimals] = /\.(\d*0)$/.exec(text) ?? [];
  const format = decimals && `0.${'0'.repeat(decimals.length)}`;
  if (PLAIN_NUMBER.test(text)) return Number.isFinite(Number(text)) ? { number: Number(text), format } : undefined;
  const day = readDate(text);
  if (day !== undefined) return { number: day, format: 'yyyy-mm-dd' };
  const [, sign, currency, digits, percent] = FORMATTED_NUMBER.exec(text.replace(/^(\$?)\((.*)\)$/, '-$1$2')) ?? [];
  if (!digits) return undefined;
  const number = Number(`${sign}${digits.replaceAll(',', '')}${percent && 'e-2'}`);
  return { number, format: percent ? '0.00%' : `${currency && '"$"'}#,##0.00` };
}

// The conversions throw an error value; whoever calls a function or an operator catches it with `attempt`.

export function toNumber(value: Value): number {
  if (typeof value === 'number') return value;
  if (isError(value)) throw value;
  const number = typeof value === 'string' ? readEntry(value)?.number : Number(value);
  if (number === undefined) throw errors.value;
  return number;
}

export function toText(value: Value): string {
  if (isError(value)) throw value;
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE';
  return String(typeof value === 'number' ? withoutNoise(value) : (value ?? ''));
}

export const toBoolean = (value: Value): boolean =>
  typeof value === 'string' && /^(true|false)$/i.test(value) ? /^true$/i.test(value) : toNumber(value) !== 0;

export const displayText = (value: Value): string => (isError(value) ? value.message : toText(value));

export function attempt<Result extends Operand>(work: () => Result): Result | Error {
  try {
    const result = work();
    return typeof result === 'number' && !Number.isFinite(result) ? errors.num : result;
  } catch (thrown) {
    if (thrown instanceof Uncomputable) throw thrown;
    return Object.values(errors).find(error => error === thrown) ?? errors.error;
  }
}

const TYPE_ORDER = ['number', 'string', 'boolean'];
const collator = new Intl.Collator('en', { sensitivity: 'accent' });

/** Numbers come before texts, and texts before truth values. Case is ignored; an empty cell is 0, "" or FALSE, whichever it meets. */
export function compare(left: Value, right: Value): number {
  const comparable = (value: Value, other: Value) => {
    if (isError(value)) throw value;
    if (value === null) return typeof other === 'string' ? '' : typeof other === 'boolean' ? false : 0;
    return typeof value === 'string' ? (readDate(value) ?? value) : value;
  };
  const [a, b] = [comparable(left, right), comparable(right, left)];
  if (typeof a !== typeof b) return TYPE_ORDER.indexOf(typeof a) - TYPE_ORDER.indexOf(typeof b);
  return typeof a === 'string' ? collator.compare(a, b as string) : withoutNoise(Number(a)) - withoutNoise(Number(b));
}

export const COMPARISONS: Record<string, (order: number) => boolean> = {
  '=': order => order === 0,
  '<>': order => order !== 0,
  '<': order => order < 0,
  '<=': order => order <= 0,
  '>': order => order > 0,
  '>=': order => order >= 0,
};

/** Applies a function of single values cell by cell. A single value, row or column is repeated to the size of the others. */
export function elementwise(operands: readonly Operand[], apply: (...values: Value[]) => Value): Operand {
  if (operands.every(operand => !Array.isArray(operand) || (operand.length === 1 && operand[0].length === 1))) {
    return attempt(() => apply(...operands.map(single)));
  }
  const matrices = operands.map(toMatrix);
  const pick = <Item>(items: Item[] | undefined, index: number) => items?.[items.length === 1 ? 0 : index];
  const valueAt = (matrix: Matrix, row: number, col: number) => {
    const value = pick(pick(matrix, row), col);
    return value === undefined ? errors.na : value;
  };
  const width = Math.max(...matrices.map(matrix => matrix[0].length));
  return Array.from({ length: Math.max(...matrices.map(matrix => matrix.length)) }, (_, row) =>
    Array.from({ length: width }, (_, col) => attempt(() => apply(...matrices.map(matrix => valueAt(matrix, row, col))))),
  );
}
