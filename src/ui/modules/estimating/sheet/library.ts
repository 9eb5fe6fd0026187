/**
 * The functions that are taken from the function library. It checks few arguments, reads an empty cell as 0 and "12 ft" as 12, so each
 * is listed with the kinds of its arguments. One that is not listed gives #NAME?: several answer a wrong number.
 */
import * as library from '@formulajs/formulajs';
import { dayNumberOfLocal, dayOf } from './dates.ts';
import { numbersAmong } from './lookups.ts';
import {
  elementwise,
  errors,
  isError,
  type Operand,
  type SheetFunction,
  single,
  toBoolean,
  toMatrix,
  toNumber,
  toText,
  type Value,
  withoutNoise,
} from './values.ts';

function fromLibrary(result: unknown): Operand {
  if (Array.isArray(result))
    return result.length === 0 ? errors.na : result.map(row => [row].flat().map(cell => single(fromLibrary(cell))));
  if (result instanceof Date) return dayNumberOfLocal(result);
  if (typeof result === 'number') return Number.isFinite(result) ? result : errors.num;
  return result === undefined ? errors.value : (result as Value);
}

/** Dotted names are nested: FLOOR.MATH is a member of FLOOR. */
export function libraryCall(name: string, ...args: unknown[]): Operand {
  const member = name.split('.').reduce<unknown>((owner, key) => (owner as Record<string, unknown>)[key], library);
  return fromLibrary((member as (...args: unknown[]) => unknown)(...args));
}

export const names = (list: string) => list.trim().split(/\s+/);
export const cellsOf = (args: Operand[]) => args.flatMap(operand => toMatrix(operand).flat());
/** Ignores everything but numbers in ranges. */
export const numbersOf = (args: Operand[]) =>
  args.flatMap(operand => (Array.isArray(operand) ? numbersAmong(operand.flat()) : toNumber(operand)));

function checked<Checked>(value: Checked, isValid: boolean): Checked {
  if (!isValid) throw errors.num;
  return value;
}

const number = (value: Value) => withoutNoise(toNumber(value));
const whole = (value: Value) => Math.trunc(number(value));

const VALUE_KINDS: Record<string, (value: Value) => Value> = {
  number,
  whole,
  positive: value => checked(number(value), number(value) > 0),
  size: value => checked(number(value), number(value) >= 0),
  count: value => checked(whole(value), number(value) >= 0),
  ordinal: value => checked(whole(value), whole(value) >= 1),
  share: value => checked(number(value), number(value) >= 0 && number(value) <= 1),
  chance: value => checked(number(value), number(value) > 0 && number(value) < 1),
  day: dayOf,
  flag: toBoolean,
  bit: value => Number(toBoolean(value)),
  text: toText,
  value: value => (isError(value) ? toText(value) : value),
};

const RANGE_KINDS: Record<string, (operand: Operand) => unknown> = {
  numbers: operand => numbersOf([operand]),
  /** Every cell must hold a number. */
  series: operand => cellsOf([operand]).map(value => number(value ?? errors.value)),
  matrix: operand => toMatrix(operand).map(row => row.map(value => number(value ?? errors.value))),
  cells: operand => toMatrix(operand).map(row => row.map(VALUE_KINDS['value'])),
};

/** The kinds of the arguments, "?" after one that may be left out, and the functions that take them. */
const SIGNATURES: Record<string, string> = {
  '': 'PI RAND NOW TODAY TRUE FALSE NA',
  number: `ABS SQRT SIGN ODD ISEVEN ISODD EXP LN LOG10 SIN COS TAN ASIN ACOS ATAN RADIANS DEGREES ACOSH ACOTH ASINH ATANH COSH COT COTH CSC
    CSCH SEC SECH SINH TANH SQRTPI GAMMA GAUSS PHI FISHER FISHERINV ERFC`,
  'number number': 'POWER',
  'number number?': 'DELTA GESTEP',
  'positive positive?': 'LOG',
  positive: 'GAMMALN GAMMALN.PRECISE',
  count: 'FACT FACTDOUBLE ROMAN',
  ordinal: 'UNICHAR MUNIT',
  'count count': 'COMBIN COMBINA PERMUT PERMUTATIONA BITAND BITOR BITXOR',
  'count whole': 'BITLSHIFT BITRSHIFT',
  'whole whole': 'RANDBETWEEN',
  'number count': 'BESSELI BESSELJ BESSELK BESSELY',
  'number whole whole series': 'SERIESSUM',
  'matrix matrix': 'MMULT CHISQ.TEST',
  cells: 'TRANSPOSE',

  text: 'UPPER LOWER TRIM CLEAN UNICODE ARABIC BIN2DEC HEX2DEC OCT2DEC',
  value: 'N T',
  'text count': 'REPT',
  'text text? text?': 'NUMBERVALUE',
  'number whole? flag?': 'FIXED',
  'whole ordinal?': 'DEC2BIN DEC2HEX DEC2OCT',
  'text ordinal?': 'BIN2HEX BIN2OCT HEX2BIN HEX2OCT OCT2BIN OCT2HEX',
  'count ordinal count?': 'BASE',

  day: 'YEAR MONTH DAY ISOWEEKNUM',
  'day whole?': 'WEEKDAY',
  'day whole': 'EDATE EOMONTH',

  'number number number number? bit?': 'FV PV PMT NPER',
  'number ordinal positive number number? bit?': 'IPMT PPMT',
  'positive ordinal positive ordinal ordinal bit': 'CUMIPMT CUMPRINC',
  'number number number number': 'ISPMT',
  'number number number': 'SLN RRI',
  'positive positive positive': 'PDURATION',
  'size size positive ordinal ordinal?': 'DB',
  'size size positive ordinal positive?': 'DDB',
  'positive ordinal': 'EFFECT NOMINAL',
  'number numbers': 'FVSCHEDULE',
  'numbers number?': 'IRR',
  'numbers number number': 'MIRR',
  'number series series': 'XNPV',
  'series series number?': 'XIRR',

  'numbers number': 'PERCENTILE.INC PERCENTILE.EXC',
  'numbers count': 'QUARTILE.INC QUARTILE.EXC',
  'numbers number positive?': 'Z.TEST',
  'series series': 'LINEST LOGEST',
  'series series series': 'TREND GROWTH',
  'number number positive': 'STANDARDIZE',
  'chance positive ordinal': 'CONFIDENCE.NORM CONFIDENCE.T',
  'number number positive flag': 'NORM.DIST',
  'positive number positive flag': 'LOGNORM.DIST',
  'chance number positive': 'NORM.INV LOGNORM.INV',
  'number flag': 'NORM.S.DIST',
  chance: 'NORM.S.INV',
  'share positive positive flag': 'BETA.DIST',
  'chance positive positive': 'BETA.INV GAMMA.INV',
  'size positive positive flag': 'GAMMA.DIST WEIBULL.DIST',
  'size positive flag': 'EXPON.DIST',
  'count size flag': 'POISSON.DIST',
  'count count share flag': 'BINOM.DIST NEGBINOM.DIST',
  'count share count count?': 'BINOM.DIST.RANGE',
  'count share share': 'BINOM.INV',
  'count count count count flag': 'HYPGEOM.DIST',
  'size ordinal flag': 'CHISQ.DIST',
  'size ordinal': 'CHISQ.DIST.RT T.DIST.2T',
  'number ordinal': 'T.DIST.RT',
  'chance ordinal': 'CHISQ.INV CHISQ.INV.RT T.INV T.INV.2T',
  'size ordinal ordinal flag': 'F.DIST',
  'size ordinal ordinal': 'F.DIST.RT',
  'chance ordinal ordinal': 'F.INV F.INV.RT',
};

function withSignature(name: string, kinds: string[]): SheetFunction {
  const required = kinds.filter(kind => !kind.endsWith('?')).length;
  const plainKinds = kinds.map(kind => kind.replace('?', ''));
  const takesRanges = name === 'MUNIT' || plainKinds.some(kind => kind in RANGE_KINDS);
  const read = (arg: Operand, index: number) => RANGE_KINDS[plainKinds[index]]?.(arg) ?? VALUE_KINDS[plainKinds[index]](single(arg));
  return (...args) => {
    const isLeftOut = (index: number) => index >= required && args[index] === null;
    const call = (...values: Operand[]) =>
      libraryCall(name, ...values.map((value, index) => (isLeftOut(index) ? undefined : read(value, index))));
    if (args.length < required || args.length > kinds.length) return errors.value;
    return takesRanges ? call(...args) : elementwise(args, (...values) => single(call(...values)));
  };
}

export const LIBRARY_FUNCTIONS: Record<string, SheetFunction> = {};

function define(list: string, make: (name: string) => SheetFunction): void {
  for (const name of names(list)) LIBRARY_FUNCTIONS[name] = make(name);
}

/** Passes the results of the listed library functions through `mend`. */
function correct(list: string, mend: (result: Operand, args: Operand[]) => Operand): void {
  define(list, name => {
    const apply = LIBRARY_FUNCTIONS[name];
    return (...args) => mend(apply(...args), args);
  });
}

for (const [signature, list] of Object.entries(SIGNATURES)) define(list, name => withSignature(name, names(signature).filter(Boolean)));

define(
  'MAX MIN MEDIAN PRODUCT SUMSQ GEOMEAN HARMEAN AVEDEV DEVSQ STDEV.S STDEV.P VAR.S VAR.P KURT SKEW SKEW.P',
  name =>
    (...args) =>
      libraryCall(name, numbersOf(args)),
);
define('GCD LCM MULTINOMIAL', name => (...args) => {
  const counts = numbersOf(args).map(VALUE_KINDS['count']);
  return name === 'LCM' && counts.includes(0) ? 0 : libraryCall(name, counts);
});
define(
  'NPV',
  name =>
    (rate, ...flows) =>
      libraryCall(name, number(single(rate)), numbersOf(flows)),
);

// Uses only the positions at which both ranges hold a number.
define('CORREL PEARSON RSQ SLOPE INTERCEPT FORECAST STEYX COVARIANCE.P COVARIANCE.S SUMX2MY2 SUMX2PY2 SUMXMY2', name => (...args) => {
  const [first, second] = args.slice(-2).map(range => cellsOf([range]).map(VALUE_KINDS['value']));
  if (first.length !== second.length) return errors.na;
  const isPair = (_: Value, index: number) => typeof first[index] === 'number' && typeof second[index] === 'number';
  return libraryCall(name, ...args.slice(0, -2).map(single).map(number), first.filter(isPair), second.filter(isPair));
});

// Complex numbers are texts. The library writes "3-1i" for "3-i".
define(
  `COMPLEX IMABS IMAGINARY IMREAL IMCONJUGATE IMCOS IMCOSH IMCOT IMCSC IMCSCH IMEXP IMSEC IMSECH IMSIN IMSINH IMTAN IMDIV IMPRODUCT IMSUB
  IMSUM`,
  name =>
    (...args) => {
      const result = libraryCall(name, ...cellsOf(args).map(VALUE_KINDS['value']));
      return typeof result === 'string' ? result.replace(/(?<=^|[-+])1(?=[ij]$)/, '') : result;
    },
);

correct('BASE DEC2HEX BIN2HEX OCT2HEX', result => elementwise([result], digits => toText(digits).toUpperCase()));
correct('IPMT PPMT', (result, [, period, periods]) =>
  elementwise([result, period, periods], (amount, current, last) =>
    checked(amount, Number.isInteger(number(current)) && number(current) <= number(last)),
  ),
);
correct('CUMIPMT CUMPRINC', (result, [, periods, , , end]) =>
  elementwise([result, end, periods], (amount, current, last) => checked(amount, number(current) <= number(last))),
);

/** The library returns its last iteration even when no rate pays the loan off. */
define('RATE', name => (...args) => {
  const [periods, payment, present, future = 0, due = 0, guess = 0.1] = args.map(single).map(number);
  const rate = toNumber(single(libraryCall(name, periods, payment, present, future, due, guess)));
  const needed = toNumber(single(libraryCall('PMT', rate, periods, present, future, due)));
  const isSolved = payment === 0 ? present * future < 0 && Math.abs(needed) < 1e-6 : Math.abs(needed / payment - 1) < 1e-6;
  return checked(rate, isSolved);
});

const METRE_PREFIXES: Record<string, number> = { m: 1e-3, c: 1e-2, d: 0.1, k: 1e3 };

/** The library takes a cm3 for a hundredth of a m3: it does not raise the prefix to the unit's power. */
function baseUnit(unit: Value): [name: string, factor: number] {
  const [, prefix, power] = /^(\w{1,2})m\^?([23])$/.exec(toText(unit)) ?? [];
  // The library also mistakes a pica for a point.
  if (unit === 'pica') throw errors.na;
  if (!prefix) return [toText(unit), 1];
  if (!(prefix in METRE_PREFIXES)) throw errors.na;
  return [`m${power}`, METRE_PREFIXES[prefix] ** Number(power)];
}

define(
  'CONVERT',
  name =>
    (...args) =>
      elementwise(args, (amount, from, to) => {
        const [[fromUnit, fromFactor], [toUnit, toFactor]] = [baseUnit(from), baseUnit(to)];
        return toNumber(single(libraryCall(name, number(amount) * fromFactor, fromUnit, toUnit))) / toFactor;
      }),
);
