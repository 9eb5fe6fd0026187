/** The functions of the sheet: the library's, with ours in place of those that would give another result than a spreadsheet. */
import { DATE_FUNCTIONS } from './dates.ts';
import { cellsOf, LIBRARY_FUNCTIONS, libraryCall, names, numbersOf } from './library.ts';
import { average, databaseColumn, LOOKUP_FUNCTIONS, sum, wildcardSource } from './lookups.ts';
import { formatText } from './text-format.ts';
import {
  attempt,
  compare,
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
  Uncomputable,
  type Value,
  withoutNoise,
} from './values.ts';

/**
 * Takes single values; `elementwise` applies it across ranges. An argument left empty between
 * commas arrives as null, so a default parameter does not replace it.
 */
type ValueFunction = (...values: Value[]) => Value;

/**
 * Starts with the library's functions. The loops below set further names, and a later entry
 * replaces an earlier one of the same name, so their order matters.
 */
const FUNCTIONS = new Map(Object.entries(LIBRARY_FUNCTIONS));

/**
 * Math.round alone takes -2.5 to -2. Rounding the absolute value and restoring the sign gives -3.
 */
const roundAway = (number: number) => Math.sign(number) * Math.round(Math.abs(number));
const roundOut = (number: number) => Math.sign(number) * Math.ceil(Math.abs(number));

/**
 * Noise is removed twice: from the quotient, so that rounding does not jump a step, and from the
 * product. For FLOOR(0.7,0.1), 0.7/0.1 is 6.999999999999999, which becomes 7, and 7*0.1 is
 * 0.7000000000000001, which becomes 0.7. Adding 0 turns -0 into 0.
 */
const toStep = (round: (quotient: number) => number, number: number, step: number) =>
  step === 0 ? 0 : withoutNoise(round(withoutNoise(number / step)) * step) + 0;

/**
 * Digits become a power of ten as the step, so -2 digits means steps of 100 and 1234.5 gives 1200.
 * Parsing the text "1e-2" yields the closest number to 0.01, which a computed power need not do.
 */
const toDigits =
  (round: (number: number) => number) =>
  (number: number, digits = 0) =>
    toStep(round, number, Number(`1e${-Math.trunc(digits)}`));

/** A mode other than 0 rounds negative numbers the other way. */
const toMultiple =
  (round: (number: number) => number) =>
  (number: number, step = 1, mode = 0) =>
    mode && number < 0 ? -toStep(round, -number, Math.abs(step)) : toStep(round, number, Math.abs(step));

/**
 * Arguments have been through toNumber before they get here, so the bodies can calculate without
 * checking types.
 */
const NUMBER_FUNCTIONS: Record<string, (...numbers: number[]) => Value> = {
  ROUND: toDigits(roundAway),
  ROUNDUP: toDigits(roundOut),
  ROUNDDOWN: toDigits(Math.trunc),
  TRUNC: toDigits(Math.trunc),
  INT: number => toStep(Math.floor, number, 1),
  // The default step has the sign of the number, so -5.5 rounds away from zero to -6. With a
  // positive step a negative number rounds towards zero: -5.5 in steps of 2 gives -4.
  CEILING: (number, step = Math.sign(number)) => (number > 0 && step < 0 ? errors.num : toStep(Math.ceil, number, step)),
  FLOOR: (number, step = Math.sign(number)) => (number > 0 && step < 0 ? errors.num : toStep(Math.floor, number, step)),
  'CEILING.MATH': toMultiple(Math.ceil),
  'FLOOR.MATH': toMultiple(Math.floor),
  // The signs must agree, but a 0 on either side passes and gives 0.
  MROUND: (number, step) => (number * step < 0 ? errors.num : toStep(roundAway, number, step)),
  EVEN: number => toStep(roundOut, number, 2),
  // The sheet function takes x first, Math.atan2 takes y first.
  ATAN2: (x, y) => (x === 0 && y === 0 ? errors.div0 : Math.atan2(y, x)),
  // Keeps the result between 0 and pi, so a negative number gives an angle above pi/2 and not a
  // negative one.
  ACOT: number => Math.PI / 2 - Math.atan(number),
  ERF: (from, to) => {
    const erf = (number: number) => toNumber(single(libraryCall('ERF', number)));
    return to === undefined ? erf(from) : erf(to) - erf(from);
  },
  // With cost 1000, salvage 100 and a life of 5, period 1 gives 900 * 5 * 2 / 30 = 300.
  SYD: (cost, salvage, life, period) =>
    period > 0 && period <= life ? ((cost - salvage) * (life - period + 1) * 2) / (life * (life + 1)) : errors.num,
  // The decimals are read as a numerator with as many digits as the denominator needs: 1.02 in
  // sixteenths is 1 + 2/16 = 1.125. DOLLARFR does the reverse.
  DOLLARDE: (price, fraction) =>
    Math.trunc(price) + ((price % 1) * 10 ** Math.ceil(Math.log10(Math.trunc(fraction)))) / Math.trunc(fraction),
  DOLLARFR: (price, fraction) =>
    Math.trunc(price) + ((price % 1) * Math.trunc(fraction)) / 10 ** Math.ceil(Math.log10(Math.trunc(fraction))),
  // Parts may exceed their usual range or be negative as long as the total is not. Whole days are
  // dropped, so 25 hours gives 1/24.
  TIME(...parts) {
    const [hours, minutes, seconds] = parts.map(Math.trunc);
    const total = hours * 3600 + minutes * 60 + seconds;
    return total >= 0 ? (total % 86_400) / 86_400 : errors.num;
  },
  // Codes 128 to 159 are printable characters in windows-1252 but control characters in Unicode,
  // so String.fromCharCode would not do.
  CHAR: code => (code >= 1 && code < 256 ? new TextDecoder('windows-1252').decode(Uint8Array.of(code)) : errors.value),
  QUOTIENT: (number, divisor) => (divisor === 0 ? errors.div0 : toStep(Math.trunc, number / divisor, 1)),
  // The result takes the sign of the divisor, unlike `%`: for 7 and -3 the quotient rounds down to
  // -3, and 7 - 9 = -2.
  MOD: (number, divisor) => (divisor === 0 ? errors.div0 : withoutNoise(number) - toStep(Math.floor, number, divisor)),
};

/**
 * `matchFrom` returns an index counted from 0 within the text after `start`, or a negative number
 * if nothing is found. Adding `from` makes it a position counted from 1 in the whole text.
 */
function findText(matchFrom: (wanted: string, text: string) => number): ValueFunction {
  return (wanted, text, start = 1) => {
    const from = Math.trunc(toNumber(start));
    const index = from < 1 ? -1 : matchFrom(toText(wanted), toText(text).slice(from - 1));
    return index < 0 ? errors.value : index + from;
  };
}

/**
 * Throws the error value instead of returning it, so callers can use the result as a number
 * straight away.
 */
function characterCount(value: Value): number {
  const count = Math.trunc(toNumber(value));
  if (count < 0) throw errors.value;
  return count;
}

/** These receive error values as ordinary arguments. */
const VALUE_FUNCTIONS: Record<string, ValueFunction> = {
  // Both branches have been evaluated by now. An ordinary error in the branch not chosen is simply
  // dropped, so IF(C2>0,C2,1/0) gives 1200, but an Uncomputable in either branch has already ended
  // the formula.
  IF: (test, then, otherwise = false) => (toBoolean(test) ? then : otherwise),
  IFERROR: (value, fallback) => (isError(value) ? fallback : value),
  // Compares by identity, so it depends on #N/A being one shared object.
  IFNA: (value, fallback) => (value === errors.na ? fallback : value),
  IFS(...cases) {
    for (let index = 0; index + 1 < cases.length; index += 2) if (toBoolean(cases[index])) return cases[index + 1];
    return errors.na;
  },
  // An odd number of cases means that the last one is the default. Without a match or a default
  // the result is #N/A.
  SWITCH(value, ...cases) {
    for (let index = 0; index + 1 < cases.length; index += 2) if (compare(value, cases[index]) === 0) return cases[index + 1];
    return cases.length % 2 ? cases.at(-1)! : errors.na;
  },
  NOT: value => !toBoolean(value),
  // An empty cell is null. A formula that returns "" gives a text, so it is not blank.
  ISBLANK: value => value === null,
  ISNUMBER: value => typeof value === 'number',
  ISTEXT: value => typeof value === 'string',
  ISNONTEXT: value => typeof value !== 'string',
  ISLOGICAL: value => typeof value === 'boolean',
  ISERROR: isError,
  ISERR: value => isError(value) && value !== errors.na,
  ISNA: value => value === errors.na,
  'ERROR.TYPE': value => single(libraryCall('ERROR.TYPE', value)),
  TYPE: value => (isError(value) ? 16 : typeof value === 'string' ? 2 : typeof value === 'boolean' ? 4 : 1),

  VALUE: toNumber,
  // An empty text gives #VALUE! too, because charCodeAt returns NaN and the comparison fails.
  CODE: text => (toText(text).charCodeAt(0) < 256 ? toText(text).charCodeAt(0) : errors.value),
  // A character that is not a digit parses as NaN and fails the `every` test, which gives #NUM!.
  // "FF" in base 16 is 15 * 16 + 15 = 255.
  DECIMAL(text, base) {
    const [digits, radix] = [[...toText(text)].map(digit => Number.parseInt(digit, 36)), Math.trunc(toNumber(base))];
    return radix >= 2 && digits.every(digit => digit < radix) ? digits.reduce((total, digit) => total * radix + digit, 0) : errors.num;
  },
  // Negative digits round to tens or hundreds but show no decimals: 1234.567 with -2 gives $1,200.
  DOLLAR(amount, digits = 2) {
    const places = Math.max(0, Math.trunc(toNumber(digits)));
    return formatText(toDigits(roundAway)(toNumber(amount), toNumber(digits)), `$#,##0${places > 0 ? '.' : ''}${'0'.repeat(places)}`);
  },
  TEXT: (value, format) => formatText(toNumber(value), toText(format)),
  CONCATENATE: (...values) => values.map(toText).join(''),
  LEN: text => toText(text).length,
  LEFT: (text, count = 1) => toText(text).slice(0, characterCount(count)),
  // Without the lower limit of 0, a count longer than the text would make the start negative, and
  // slice would count from the end.
  RIGHT: (text, count = 1) => toText(text).slice(Math.max(0, toText(text).length - characterCount(count))),
  MID: (text, start, count) =>
    toText(text)
      .slice(characterCount(toNumber(start) - 1))
      .slice(0, characterCount(count)),
  // Start counts from 1, so 0 becomes -1 and is rejected. REPLACE(1200,1,1,"9") joins "", "9" and
  // "200".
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
  // The replacement is passed as a function so that "$&" and the like stay literal, and so that
  // matches can be counted. An empty `old` leaves the text alone, as replaceAll would otherwise
  // match between all characters.
  SUBSTITUTE(text, old, replacement, occurrence) {
    let count = 0;
    const replace = (found: string) => (occurrence === undefined || ++count === toNumber(occurrence) ? toText(replacement) : found);
    return toText(old) ? toText(text).replaceAll(toText(old), replace) : toText(text);
  },
};

// Must run before the next loop, which registers these wrapped functions along with the others.
for (const [name, apply] of Object.entries(NUMBER_FUNCTIONS)) VALUE_FUNCTIONS[name] = (...values) => apply(...values.map(toNumber));
for (const [name, apply] of Object.entries(VALUE_FUNCTIONS)) FUNCTIONS.set(name, (...args) => elementwise(args, apply));

/** Texts and empty cells of a range do not count. */
function truthsOf(args: Operand[]): boolean[] {
  const values = args.flatMap(operand =>
    Array.isArray(operand) ? operand.flat().filter(value => value !== null && typeof value !== 'string') : [operand],
  );
  // `every` is true for an empty list, so without this AND over a range of texts would be TRUE.
  if (values.length === 0) throw errors.value;
  return values.map(toBoolean);
}

/** The first and the last rank of a number in a range, which differ if it occurs more than once. */
function placesOf(value: Operand, range: Operand, isAscending: Operand = false): number[] {
  const numbers = numbersOf([range]).sort((a, b) => (toBoolean(single(isAscending)) ? a - b : b - a));
  const number = toNumber(single(value));
  if (!numbers.includes(number)) throw errors.na;
  return [numbers.indexOf(number) + 1, numbers.lastIndexOf(number) + 1];
}

/** The relative rank of a value, from 0 to 1, truncated to `digits`. With a margin of 1, 0 and 1 are excluded. */
const percentRank =
  (margin: 0 | 1): SheetFunction =>
  (range, value, digits = 3) => {
    const numbers = numbersOf([range]).sort((a, b) => a - b);
    const number = toNumber(single(value));
    const next = numbers.findIndex(other => other >= number);
    if (next < 0 || number < numbers[0]) return errors.na;
    // Interpolates between neighbours. For 360 among 0, 96, 240, 480, 1200, `next` is 3 and the
    // place is 3 - 120/240 = 2.5, which gives 2.5/4 = 0.625. The check above guarantees that a
    // lower neighbour exists here.
    const place = numbers[next] === number ? next : next - (numbers[next] - number) / (numbers[next] - numbers[next - 1]);
    return toDigits(Math.trunc)((place + margin) / (numbers.length - 1 + 2 * margin), toNumber(single(digits)));
  };

function ranked(range: Operand, rank: Operand, direction: 1 | -1): Operand {
  const numbers = numbersOf([range]).sort((a, b) => (a - b) * direction);
  // Ranks count from 1. One outside the list finds no entry and gives #NUM!.
  return elementwise([rank], value => numbers[Math.ceil(toNumber(value)) - 1] ?? errors.num);
}

/**
 * The order is the meaning: SUBTOTAL code 9 is the ninth name, SUM.
 */
const SUBTOTALS = names('AVERAGE COUNT COUNTA MAX MIN PRODUCT STDEV.S STDEV.P SUM VAR.S VAR.P');

/**
 * These receive whole ranges, not one cell at a time.
 */
const RANGE_FUNCTIONS: Record<string, SheetFunction> = {
  SUM: (...args) => sum(numbersOf(args)),
  AVERAGE: (...args) => average(numbersOf(args)),
  // In a range only real numbers count, while a direct argument counts if it converts, as "3" and
  // TRUE do. `attempt` keeps a failed conversion from ending the count.
  COUNT: (...args) =>
    cellsOf(args.map(arg => (Array.isArray(arg) ? arg : attempt(() => toNumber(arg))))).filter(value => typeof value === 'number').length,
  COUNTA: (...args) => cellsOf(args).filter(value => value !== null).length,
  COUNTBLANK: range => cellsOf([range]).filter(value => value === null || value === '').length,
  SMALL: (range, rank) => ranked(range, rank, 1),
  LARGE: (range, rank) => ranked(range, rank, -1),
  AND: (...args) => truthsOf(args).every(Boolean),
  OR: (...args) => truthsOf(args).some(Boolean),
  XOR: (...args) => truthsOf(args).filter(Boolean).length % 2 === 1,
  'RANK.EQ': (value, range, isAscending) => placesOf(value, range, isAscending)[0],
  'RANK.AVG': (value, range, isAscending) => average(placesOf(value, range, isAscending)),
  'PERCENTRANK.INC': percentRank(0),
  'PERCENTRANK.EXC': percentRank(1),
  // Keeps the first of equal rows, comparing all columns. The optional arguments are not supported
  // and give #VALUE!.
  UNIQUE: (range, ...options) =>
    options.length > 0
      ? errors.value
      : toMatrix(range).filter(
          (row, index, rows) => rows.findIndex(other => other.every((value, col) => compare(value, row[col]) === 0)) === index,
        ),
  'MODE.SNGL'(...args) {
    const numbers = numbersOf(args);
    const counts = numbers.map(number => numbers.filter(other => other === number).length);
    // On a tie the number that appears first wins. For an empty list Math.max gives -Infinity, so
    // the result is #N/A.
    const most = Math.max(...counts);
    return most > 1 ? numbers[counts.indexOf(most)] : errors.na;
  },
  TRIMMEAN(range, share) {
    const numbers = numbersOf([range]).sort((a, b) => a - b);
    // The share covers both ends together: 5 numbers and 0.4 drop one at each end, leaving (96 +
    // 240 + 480) / 3 = 272.
    const dropped = Math.floor(withoutNoise((numbers.length * toNumber(single(share))) / 2));
    return dropped < 0 ? errors.num : average(numbers.slice(dropped, numbers.length - dropped));
  },
  // The remainder makes codes such as 109 work like 9. An unknown code finds no function and gives
  // #VALUE!.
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

// Registered without `elementwise`, as these need their ranges whole.
for (const [name, apply] of Object.entries({ ...RANGE_FUNCTIONS, ...LOOKUP_FUNCTIONS, ...DATE_FUNCTIONS })) FUNCTIONS.set(name, apply);

// Each counts a text as 0 and TRUE as 1.
const WITH_TEXTS = { AVERAGEA: 'AVERAGE', MAXA: 'MAX', MINA: 'MIN', STDEVA: 'STDEV.S', STDEVPA: 'STDEV.P', VARA: 'VAR.S', VARPA: 'VAR.P' };
for (const [name, plain] of Object.entries(WITH_TEXTS)) {
  // Empty cells stay null and so remain uncounted.
  const counted = (operand: Operand) =>
    Array.isArray(operand)
      ? operand.map(row => row.map(value => (typeof value === 'string' ? 0 : typeof value === 'boolean' ? Number(value) : value)))
      : operand;
  FUNCTIONS.set(name, (...args) => callFunction(plain, args.map(counted)));
}

for (const name of names('AVERAGE COUNT COUNTA MAX MIN PRODUCT STDEV STDEVP SUM VAR VARP')) {
  // The selected values are wrapped as a one-row range. Names such as STDEV are aliases registered
  // further down, which works because the lookup happens at call time.
  FUNCTIONS.set(`D${name}`, (table, field, criteria) => callFunction(name, [[databaseColumn(table, field, criteria)]]));
}

/** Older and other names, each with the arguments that it implies. */
const ALIASES: Record<string, [name: string, ...implied: Value[]]> = {
  STDEV: ['STDEV.S'],
  STDEVP: ['STDEV.P'],
  VAR: ['VAR.S'],
  VARP: ['VAR.P'],
  RANK: ['RANK.EQ'],
  MODE: ['MODE.SNGL'],
  PERCENTILE: ['PERCENTILE.INC'],
  PERCENTRANK: ['PERCENTRANK.INC'],
  QUARTILE: ['QUARTILE.INC'],
  COVAR: ['COVARIANCE.P'],
  'CEILING.PRECISE': ['CEILING.MATH'],
  'ISO.CEILING': ['CEILING.MATH'],
  'FLOOR.PRECISE': ['FLOOR.MATH'],
  'FORECAST.LINEAR': ['FORECAST'],
  'ERF.PRECISE': ['ERF'],
  'ERFC.PRECISE': ['ERFC'],
  BETADIST: ['BETA.DIST', true],
  BETAINV: ['BETA.INV'],
  BINOMDIST: ['BINOM.DIST'],
  CHIDIST: ['CHISQ.DIST.RT'],
  CHIINV: ['CHISQ.INV.RT'],
  CHITEST: ['CHISQ.TEST'],
  CONFIDENCE: ['CONFIDENCE.NORM'],
  CRITBINOM: ['BINOM.INV'],
  EXPONDIST: ['EXPON.DIST'],
  FDIST: ['F.DIST.RT'],
  FINV: ['F.INV.RT'],
  GAMMADIST: ['GAMMA.DIST'],
  GAMMAINV: ['GAMMA.INV'],
  HYPGEOMDIST: ['HYPGEOM.DIST', false],
  LOGINV: ['LOGNORM.INV'],
  LOGNORMDIST: ['LOGNORM.DIST', true],
  NEGBINOMDIST: ['NEGBINOM.DIST', false],
  NORMDIST: ['NORM.DIST'],
  NORMINV: ['NORM.INV'],
  NORMSDIST: ['NORM.S.DIST', true],
  NORMSINV: ['NORM.S.INV'],
  POISSON: ['POISSON.DIST'],
  TINV: ['T.INV.2T'],
  WEIBULL: ['WEIBULL.DIST'],
  ZTEST: ['Z.TEST'],
};
// Implied arguments are appended after the given ones, so NORMSDIST(1) calls NORM.S.DIST(1,TRUE).
// This relies on the caller giving all the arguments before them.
for (const [alias, [name, ...implied]] of Object.entries(ALIASES))
  FUNCTIONS.set(alias, (...args) => callFunction(name, [...args, ...implied]));

export function callFunction(name: string, args: Operand[]): Operand {
  const apply = FUNCTIONS.get(name);
  // Thrown rather than returned, so that IFERROR cannot replace an unsupported function with its
  // fallback.
  if (!apply) throw new Uncomputable(errors.name);
  return attempt(() => apply(...args));
}
