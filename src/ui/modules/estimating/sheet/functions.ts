/** The functions of the sheet: the library's, with ours in place of those that would give another result than a spreadsheet. */
import * as library from '@formulajs/formulajs';
import { DATE_FUNCTIONS, dayNumberOfLocal } from './dates.ts';
import { average, LOOKUP_FUNCTIONS, numbersAmong, sum, wildcardSource } from './lookups.ts';
import { formatText } from './text-format.ts';
import {
  attempt,
  compare,
  elementwise,
  errors,
  isError,
  type Operand,
  single,
  toBoolean,
  toMatrix,
  toNumber,
  toText,
  type Value,
  withoutNoise,
} from './values.ts';

type SheetFunction = (...args: Operand[]) => Operand;
type ValueFunction = (...values: Value[]) => Value;
type LibraryFunction = (...args: unknown[]) => unknown;

/** Dotted names are nested: FLOOR.MATH is a member of FLOOR. */
const libraryEntries = (owner: object, prefix = ''): [string, LibraryFunction][] =>
  Object.entries(owner)
    .filter(([name, member]) => member && name === name.toUpperCase())
    .flatMap(([name, member]) => [
      ...(typeof member === 'function' ? [[prefix + name, member] as [string, LibraryFunction]] : []),
      ...libraryEntries(member, `${prefix}${name}.`),
    ]);

function fromLibrary(result: unknown): Operand {
  if (Array.isArray(result))
    return result.length === 0 ? errors.na : result.map(row => [row].flat().map(cell => single(fromLibrary(cell))));
  if (result instanceof Date) return dayNumberOfLocal(result);
  if (typeof result === 'number') return Number.isFinite(result) ? result : errors.num;
  return result === undefined ? errors.value : (result as Value);
}

function toLibrary(value: Value): Value {
  if (isError(value)) throw value;
  return typeof value === 'number' ? withoutNoise(value) : value;
}

const FUNCTIONS = new Map<string, SheetFunction>();
const LIBRARY = new Map(libraryEntries(library));
const libraryCall = (name: string, ...args: unknown[]) => fromLibrary(LIBRARY.get(name)!(...args));
const names = (list: string) => list.trim().split(/\s+/);

// Any function of the library: one cell goes in as its value, and an error among the arguments is the answer.
for (const name of LIBRARY.keys()) {
  const argumentOf = (operand: Operand) => {
    const matrix = toMatrix(operand).map(row => row.map(toLibrary));
    return matrix.length === 1 && matrix[0].length === 1 ? matrix[0][0] : matrix;
  };
  FUNCTIONS.set(name, (...args) => libraryCall(name, ...args.map(argumentOf)));
}

// Of ranges only the numbers count. The library would read "12 ft" as 12.
const numbersOf = (args: Operand[]) => args.flatMap(operand => (Array.isArray(operand) ? numbersAmong(operand.flat()) : toNumber(operand)));
for (const name of names('MAX MIN MEDIAN PRODUCT SUMSQ GCD LCM GEOMEAN HARMEAN AVEDEV DEVSQ STDEV.S STDEV.P VAR.S VAR.P')) {
  FUNCTIONS.set(name, (...args) => libraryCall(name, numbersOf(args)));
}
for (const name of names('PERCENTILE.INC PERCENTILE.EXC QUARTILE.INC QUARTILE.EXC')) {
  FUNCTIONS.set(name, (range, rank) => libraryCall(name, numbersOf([range]), toNumber(single(rank))));
}

// Of two ranges only the pairs of two numbers count. The library would read an empty cell as 0.
for (const name of names('CORREL PEARSON RSQ SLOPE INTERCEPT FORECAST STEYX COVAR COVARIANCE.P COVARIANCE.S')) {
  FUNCTIONS.set(name, (...args) => {
    const [first, second] = args.slice(-2).map(range => toMatrix(range).flat().map(toLibrary));
    if (first.length !== second.length) return errors.na;
    const isPair = (_: Value, index: number) => typeof first[index] === 'number' && typeof second[index] === 'number';
    return libraryCall(name, ...args.slice(0, -2).map(single), first.filter(isPair), second.filter(isPair));
  });
}

const roundAway = (number: number) => Math.sign(number) * Math.round(Math.abs(number));
const roundOut = (number: number) => Math.sign(number) * Math.ceil(Math.abs(number));

const toStep = (round: (quotient: number) => number, number: number, step: number) =>
  step === 0 ? 0 : withoutNoise(round(withoutNoise(number / step)) * step) + 0;

const toDigits =
  (round: (number: number) => number) =>
  (number: number, digits = 0) =>
    toStep(round, number, Number(`1e${-Math.trunc(digits)}`));

/** A mode other than 0 rounds negative numbers the other way. */
const toMultiple =
  (round: (number: number) => number) =>
  (number: number, step = 1, mode = 0) =>
    mode && number < 0 ? -toStep(round, -number, Math.abs(step)) : toStep(round, number, Math.abs(step));

const NUMBER_FUNCTIONS: Record<string, (...numbers: number[]) => Value> = {
  ROUND: toDigits(roundAway),
  ROUNDUP: toDigits(roundOut),
  ROUNDDOWN: toDigits(Math.trunc),
  TRUNC: toDigits(Math.trunc),
  INT: number => toStep(Math.floor, number, 1),
  CEILING: (number, step = Math.sign(number)) => (number > 0 && step < 0 ? errors.num : toStep(Math.ceil, number, step)),
  FLOOR: (number, step = Math.sign(number)) => (number > 0 && step < 0 ? errors.num : toStep(Math.floor, number, step)),
  'CEILING.MATH': toMultiple(Math.ceil),
  'FLOOR.MATH': toMultiple(Math.floor),
  MROUND: (number, step) => (number * step < 0 ? errors.num : toStep(roundAway, number, step)),
  EVEN: number => toStep(roundOut, number, 2),
  ATAN2: (x, y) => (x === 0 && y === 0 ? errors.div0 : Math.atan2(y, x)),
  SECOND: time => Math.round(time * 86_400) % 60,
  QUOTIENT: (number, divisor) => (divisor === 0 ? errors.div0 : toStep(Math.trunc, number / divisor, 1)),
  MOD: (number, divisor) => (divisor === 0 ? errors.div0 : withoutNoise(number) - toStep(Math.floor, number, divisor)),
};

function findText(matchFrom: (wanted: string, text: string) => number): ValueFunction {
  return (wanted, text, start = 1) => {
    const from = Math.trunc(toNumber(start));
    const index = from < 1 ? -1 : matchFrom(toText(wanted), toText(text).slice(from - 1));
    return index < 0 ? errors.value : index + from;
  };
}

function characterCount(value: Value): number {
  const count = Math.trunc(toNumber(value));
  if (count < 0) throw errors.value;
  return count;
}

/** These see errors as values, and decide themselves what becomes of them. */
const VALUE_FUNCTIONS: Record<string, ValueFunction> = {
  IF: (test, then, otherwise = false) => (toBoolean(test) ? then : otherwise),
  IFERROR: (value, fallback) => (isError(value) ? fallback : value),
  IFNA: (value, fallback) => (value === errors.na ? fallback : value),
  IFS(...cases) {
    for (let index = 0; index + 1 < cases.length; index += 2) if (toBoolean(cases[index])) return cases[index + 1];
    return errors.na;
  },
  SWITCH(value, ...cases) {
    for (let index = 0; index + 1 < cases.length; index += 2) if (compare(value, cases[index]) === 0) return cases[index + 1];
    return cases.length % 2 ? cases.at(-1)! : errors.na;
  },
  NOT: value => !toBoolean(value),
  ISBLANK: value => value === null,
  ISNUMBER: value => typeof value === 'number',
  ISTEXT: value => typeof value === 'string',
  ISNONTEXT: value => typeof value !== 'string',
  ISLOGICAL: value => typeof value === 'boolean',
  ISERROR: isError,
  ISERR: value => isError(value) && value !== errors.na,
  ISNA: value => value === errors.na,
  'ERROR.TYPE': value => single(libraryCall('ERROR.TYPE', value)),

  VALUE: toNumber,
  TEXT: (value, format) => formatText(toNumber(value), toText(format)),
  CONCATENATE: (...values) => values.map(toText).join(''),
  LEN: text => toText(text).length,
  LEFT: (text, count = 1) => toText(text).slice(0, characterCount(count)),
  RIGHT: (text, count = 1) => toText(text).slice(Math.max(0, toText(text).length - characterCount(count))),
  MID: (text, start, count) =>
    toText(text)
      .slice(characterCount(toNumber(start) - 1))
      .slice(0, characterCount(count)),
  REPLACE(text, start, count, replacement) {
    const from = characterCount(toNumber(start) - 1);
    return toText(text).slice(0, from) + toText(replacement) + toText(text).slice(from + characterCount(count));
  },
  PROPER: text =>
    toText(text)
      .toLowerCase()
      .replace(/(?<!\p{L})\p{L}/gu, letter => letter.toUpperCase()),
  EXACT: (a, b) => toText(a) === toText(b),
  FIND: findText((wanted, text) => text.indexOf(wanted)),
  SEARCH: findText((wanted, text) => text.search(new RegExp(wildcardSource(wanted), 'is'))),
  SUBSTITUTE(text, old, replacement, occurrence) {
    let count = 0;
    const replace = (found: string) => (occurrence === undefined || ++count === toNumber(occurrence) ? toText(replacement) : found);
    return toText(old) ? toText(text).replaceAll(toText(old), replace) : toText(text);
  },
};

for (const name of names(
  'ABS SQRT POWER SIGN ODD ISEVEN ISODD EXP LN LOG LOG10 SIN COS TAN ASIN ACOS ATAN RADIANS DEGREES YEAR MONTH DAY WEEKDAY EDATE EOMONTH',
)) {
  NUMBER_FUNCTIONS[name] = (...numbers) => single(libraryCall(name, ...numbers.map(withoutNoise)));
}
for (const name of names('UPPER LOWER TRIM')) VALUE_FUNCTIONS[name] = text => single(libraryCall(name, toText(text)));
for (const [name, apply] of Object.entries(NUMBER_FUNCTIONS)) VALUE_FUNCTIONS[name] = (...values) => apply(...values.map(toNumber));
for (const [name, apply] of Object.entries(VALUE_FUNCTIONS)) FUNCTIONS.set(name, (...args) => elementwise(args, apply));

const cellsOf = (args: Operand[]) => args.flatMap(operand => toMatrix(operand).flat());

function ranked(range: Operand, rank: Operand, direction: 1 | -1): Operand {
  const numbers = numbersOf([range]).sort((a, b) => (a - b) * direction);
  return elementwise([rank], value => numbers[Math.ceil(toNumber(value)) - 1] ?? errors.num);
}

const SUBTOTALS = names('AVERAGE COUNT COUNTA MAX MIN PRODUCT STDEV.S STDEV.P SUM VAR.S VAR.P');

const RANGE_FUNCTIONS: Record<string, SheetFunction> = {
  SUM: (...args) => sum(numbersOf(args)),
  AVERAGE: (...args) => average(numbersOf(args)),
  COUNT: (...args) => cellsOf(args).filter(value => typeof value === 'number').length,
  COUNTA: (...args) => cellsOf(args).filter(value => value !== null).length,
  COUNTBLANK: range => cellsOf([range]).filter(value => value === null || value === '').length,
  SMALL: (range, rank) => ranked(range, rank, 1),
  LARGE: (range, rank) => ranked(range, rank, -1),
  'RANK.EQ'(value, range, isAscending = false) {
    const numbers = numbersOf([range]).sort((a, b) => (toBoolean(single(isAscending)) ? a - b : b - a));
    return numbers.indexOf(toNumber(single(value))) + 1 || errors.na;
  },
  'MODE.SNGL'(...args) {
    const numbers = numbersOf(args);
    const counts = numbers.map(number => numbers.filter(other => other === number).length);
    const most = Math.max(...counts);
    return most > 1 ? numbers[counts.indexOf(most)] : errors.na;
  },
  TRIMMEAN(range, share) {
    const numbers = numbersOf([range]).sort((a, b) => a - b);
    const dropped = Math.floor(withoutNoise((numbers.length * toNumber(single(share))) / 2));
    return dropped < 0 ? errors.num : average(numbers.slice(dropped, numbers.length - dropped));
  },
  SUBTOTAL: (code, ...ranges) => FUNCTIONS.get(SUBTOTALS[(toNumber(single(code)) % 100) - 1])?.(...ranges) ?? errors.value,
  CHOOSE(index, ...options) {
    const chosen = options[Math.trunc(toNumber(single(index))) - 1];
    return chosen === undefined ? errors.value : chosen;
  },
  CONCAT: (...args) => cellsOf(args).map(toText).join(''),
  TEXTJOIN(separator, skipsEmpty, ...args) {
    const texts = cellsOf(args).map(toText);
    return (toBoolean(single(skipsEmpty)) ? texts.filter(Boolean) : texts).join(toText(single(separator)));
  },
};

for (const [name, apply] of Object.entries({ ...RANGE_FUNCTIONS, ...LOOKUP_FUNCTIONS, ...DATE_FUNCTIONS })) FUNCTIONS.set(name, apply);

const ALIASES = {
  STDEV: 'STDEV.S',
  VAR: 'VAR.S',
  RANK: 'RANK.EQ',
  MODE: 'MODE.SNGL',
  PERCENTILE: 'PERCENTILE.INC',
  QUARTILE: 'QUARTILE.INC',
  'CEILING.PRECISE': 'CEILING.MATH',
  'ISO.CEILING': 'CEILING.MATH',
  'FLOOR.PRECISE': 'FLOOR.MATH',
};
for (const [alias, name] of Object.entries(ALIASES)) FUNCTIONS.set(alias, FUNCTIONS.get(name)!);

// The library also has its dotted functions without the dot.
for (const [name, apply] of FUNCTIONS) {
  if (/^(CEILING|FLOOR|STDEV|VAR|RANK|MODE|PERCENTILE|QUARTILE|COVARIANCE)\./.test(name)) FUNCTIONS.set(name.replace('.', ''), apply);
}
// It ignores its options, and would count nested subtotals twice.
FUNCTIONS.delete('AGGREGATE');

export function callFunction(name: string, args: Operand[]): Operand {
  const apply = FUNCTIONS.get(name);
  return apply ? attempt(() => apply(...args)) : errors.name;
}
