/** Look-ups and conditional sums. The library's own differ from a spreadsheet in case, wildcards, empty cells and misses. */
import {
  COMPARISONS,
  compare,
  elementwise,
  errors,
  isError,
  type Matrix,
  type Operand,
  readEntry,
  type SheetFunction,
  single,
  toBoolean,
  toMatrix,
  toNumber,
  Uncomputable,
  type Value,
} from './values.ts';

type Test = (value: Value) => boolean;

/** "*" is any text and "?" any character; "~" before either makes it an ordinary one. */
export function wildcardSource(pattern: string): string {
  const escaped = (character: string) => character.replace(/[.*+?^${}()|[\]\\]/, '\\$&');
  return pattern.replace(/~([*?~])|\*+|./gs, (sign, literal) => (sign[0] === '*' ? '.*' : sign === '?' ? '.' : escaped(literal ?? sign)));
}

function equalTo(wanted: Value): Test {
  if (isError(wanted)) throw wanted;
  if (typeof wanted !== 'string') return value => value !== null && typeof value === typeof wanted && compare(value, wanted) === 0;
  const pattern = new RegExp(`^${wildcardSource(wanted)}$`, 'is');
  return value => typeof value === 'string' && pattern.test(value);
}

/** A criterion such as 12, "P1*", ">=100" or "<>". */
function testOf(criterion: Value): Test {
  if (typeof criterion !== 'string') return equalTo(criterion ?? 0);
  const [, operator = '=', text] = /^(<>|<=|>=|[<>=])?(.*)$/s.exec(criterion)!;
  const wanted = readEntry(text)?.number ?? (/^(true|false)$/i.test(text) ? toBoolean(text) : text);
  if (operator !== '=' && operator !== '<>')
    return value => typeof value === typeof wanted && COMPARISONS[operator](compare(value, wanted));
  const isEqual: Test = text === '' ? value => value === null || (criterion === '' && value === '') : equalTo(wanted);
  return operator === '=' ? isEqual : value => !isEqual(value);
}

const isSameSize = (a: Matrix, b: Matrix) => a.length === b.length && a[0].length === b[0].length;

/** `reduce` gets the cells of `source` for which all conditions hold. `conditions` alternates between ranges and criteria. */
function whereAll(source: Operand, conditions: Operand[], reduce: (values: Value[]) => Value): Operand {
  const ranges = conditions.filter((_, index) => index % 2 === 0).map(toMatrix);
  const criteria = conditions.filter((_, index) => index % 2 === 1);
  if (criteria.length === 0 || ranges.length !== criteria.length) throw errors.error;
  if (!ranges.every(range => isSameSize(range, toMatrix(source)))) throw new Uncomputable(errors.value);
  const columns = ranges.map(range => range.flat());
  const cells = toMatrix(source).flat();
  return elementwise(criteria, (...values) => {
    const tests = values.map(testOf);
    return reduce(cells.filter((_, cell) => tests.every((test, index) => test(columns[index][cell]))));
  });
}

export function numbersAmong(values: readonly Value[]): number[] {
  const error = values.find(isError);
  if (error) throw error;
  return values.filter(value => typeof value === 'number');
}

/** Kahan summation: a hundred times 0.1 are 10. */
export function sum(values: readonly Value[]): number {
  let total = 0;
  let lost = 0;
  for (const number of numbersAmong(values)) {
    const next = total + (number - lost);
    lost = next - total - (number - lost);
    total = next;
  }
  return total;
}

export const average = (values: readonly Value[]): Value => {
  const numbers = numbersAmong(values);
  return numbers.length > 0 ? sum(numbers) / numbers.length : errors.div0;
};

const extreme = (pick: typeof Math.max) => (values: Value[]) => {
  const numbers = numbersAmong(values);
  return numbers.length > 0 ? pick(...numbers) : 0;
};

/** Direction 0 finds an equal value. In a sorted list, 1 finds the last one not above the wanted value and -1 the last one not below. */
function position(wanted: Value, values: Value[], direction: number): number {
  if (isError(wanted)) throw wanted;
  const index =
    direction === 0
      ? values.findIndex(equalTo(wanted))
      : values.findLastIndex(value => value !== null && typeof value === typeof wanted && compare(value, wanted) * direction <= 0);
  if (index < 0) throw errors.na;
  return index;
}

const transposed = (matrix: Matrix): Matrix => matrix[0].map((_, col) => matrix.map(row => row[col]));

function vector(operand: Operand): Value[] {
  const matrix = toMatrix(operand);
  if (matrix.length > 1 && matrix[0].length > 1) throw errors.na;
  return matrix.flat();
}

function lookUp(wanted: Operand, table: Matrix, column: Operand, isSorted: Operand): Operand {
  const keys = table.map(row => row[0]);
  return elementwise([wanted, column, isSorted], (key, number, sorted) => {
    const index = Math.trunc(toNumber(number)) - 1;
    if (index < 0) throw errors.value;
    if (index >= table[0].length) throw errors.ref;
    return table[position(key, keys, Number(toBoolean(sorted)))][index];
  });
}

/** For DSUM and its kind: a field of the records that meet all conditions of one row of `criteria`. Both ranges begin with their headings. */
export function databaseColumn(table: Operand, field: Operand, criteria: Operand): Value[] {
  const [headings, ...records] = toMatrix(table);
  const [fields, ...alternatives] = toMatrix(criteria);
  const columnOf = (heading: Value) => (typeof heading === 'number' ? Math.trunc(heading) - 1 : position(heading, headings, 0));
  const column = columnOf(single(field));
  if (headings[column] === undefined || alternatives.length === 0) throw errors.value;
  // Here a bare text means "begins with".
  const meets = (record: Value[], criterion: Value, index: number) =>
    criterion === null ||
    testOf(typeof criterion === 'string' && !/^[<>=]/.test(criterion) ? `${criterion}*` : criterion)(record[columnOf(fields[index])]);
  return records
    .filter(record => alternatives.some(row => row.every((criterion, index) => meets(record, criterion, index))))
    .map(record => record[column]);
}

export const LOOKUP_FUNCTIONS: Record<string, SheetFunction> = {
  SUMIF: (range, criterion, source = range) => whereAll(source, [range, criterion], sum),
  AVERAGEIF: (range, criterion, source = range) => whereAll(source, [range, criterion], average),
  COUNTIF: (range, criterion) => whereAll(range, [range, criterion], values => values.length),
  SUMIFS: (source, ...conditions) => whereAll(source, conditions, sum),
  AVERAGEIFS: (source, ...conditions) => whereAll(source, conditions, average),
  MAXIFS: (source, ...conditions) => whereAll(source, conditions, extreme(Math.max)),
  MINIFS: (source, ...conditions) => whereAll(source, conditions, extreme(Math.min)),
  COUNTIFS: (...conditions) => whereAll(conditions[0], conditions, values => values.length),

  SUMPRODUCT(...ranges) {
    const matrices = ranges.map(toMatrix);
    if (!matrices.every(matrix => isSameSize(matrix, matrices[0]))) throw errors.value;
    const factors = matrices.map(matrix => matrix.flat().map(value => numbersAmong([value])[0] ?? 0));
    return sum(factors[0].map((_, cell) => factors.reduce((product, numbers) => product * numbers[cell], 1)));
  },

  VLOOKUP: (wanted, table, column, isSorted = true) => lookUp(wanted, toMatrix(table), column, isSorted),
  HLOOKUP: (wanted, table, row, isSorted = true) => lookUp(wanted, transposed(toMatrix(table)), row, isSorted),
  MATCH: (wanted, list, direction = 1) =>
    elementwise([wanted, direction], (key, way) => position(key, vector(list), Math.sign(toNumber(way))) + 1),
  LOOKUP(wanted, list, results) {
    const table = toMatrix(list);
    const lines = table[0].length > table.length ? table : transposed(table);
    const found = results === undefined ? lines.at(-1)! : vector(results);
    return elementwise([wanted], key => {
      const index = position(key, lines[0], 1);
      return index < found.length ? found[index] : errors.na;
    });
  },
  /** A position of 0 takes the whole column or row. In a range of one row the only position counts columns. */
  INDEX(range, ...positions) {
    const table = toMatrix(range);
    const numbers = positions.map(operand => Math.trunc(toNumber(single(operand))));
    const [row = 0, col = 0] = table.length === 1 && numbers.length === 1 ? [1, ...numbers] : numbers;
    if (row < 0 || col < 0) throw errors.value;
    if (row > table.length || col > table[0].length) throw errors.ref;
    return (row ? [table[row - 1]] : table).map(cells => (col ? [cells[col - 1]] : cells));
  },
  ROWS: range => toMatrix(range).length,
  COLUMNS: range => toMatrix(range)[0].length,
};
