/*
 * Runs formulas through SheetEngine and compares what getCellValue returns with listed results.
 * The two tables of formulas share one sample grid: resultOf puts a formula into a fresh engine
 * beside that grid, reads it back and reduces it to a plain value or an error message. The first
 * table runs in two time zones, the second holds results of the engine's own, among them failures
 * that IFERROR must not cover up. The last two tests build small grids of formulas that refer to
 * one another, and change a cell to see that cached values are dropped.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { type Content, SheetEngine } from './engine.ts';
import { displayText, isError, withoutNoise } from './values.ts';

const TAKEOFF: Content[][] = [
  ['Item', 'Unit', 'Qty', 'Rate', 'Date', 'Typed', 'Groups', 'From', 'Price'],
  ['Board 1/2"', 'sqft', 1200, 0.85, '2026-03-02', '1,200', 10, 0, 3],
  ['Board 5/8" Type X', 'SQFT', ' 480 ', 1.1, '2026-04-03', '$12.50', '=SUBTOTAL(9,G2:G2)', 500, 2.5],
  ['Stud (92mm)', 'lf', 96, 1.2, '2026-10-31', '8%', 5, 1000, 2],
  ['Track', 'lf', 240, 2.4, '', '12 ft'],
  ['Screws', 'ea', 0, 0.02, '', '($500)'],
  ['Sealant', 'ls'],
];

/** What LibreOffice Calc gives on the same cells. */
const CASES: [formula: string, expected: Content][] = [
  ['=CEILING(C2/32,1)', 38],
  ['=ROUNDUP(C2*1.1/32,0)', 42],
  ['=ROUNDUP(100*1.1,0)', 110],
  ['=CEILING(24*12/19.2,1)', 15],
  ['=CEILING(4.2,0.6)', 4.2],
  ['=CEILING(1.1*3,0.1)', 3.3],
  ['=FLOOR(0.7,0.1)', 0.7],
  ['=CEILING.MATH(C3/48)', 10],
  ['=CEILING.MATH(-5.5,2,1)', -6],
  ['=FLOOR.MATH(-5.5)', -6],
  ['=ROUND(1.005,2)', 1.01],
  ['=ROUND(-2.5,0)', -3],
  ['=ROUND(1234.5,-2)', 1200],
  ['=ROUNDDOWN(4.35*100,0)', 435],
  ['=TRUNC(4.35,2)', 4.35],
  ['=INT(0.3/0.1)', 3],
  ['=INT(-1.5)', -2],
  ['=MOD(-6,3)', 0],
  ['=MOD(7,-3)', -2],
  ['=MOD(0.3,0.1)', 0],
  ['=QUOTIENT(7,2)', 3],
  ['=EVEN(3.1)', 4],
  ['=ODD(2)', 3],
  ['=SQRT(3^2+4^2)', 5],
  ['=-2^2', 4],
  ['=2^3^2', 64],
  ['=50%*C2', 600],
  ['=0.1+0.2=0.3', true],
  ['=0.1+0.2-0.3', 0],
  ['=DEGREES(ATAN(4/12))', 18.434948822922],
  ['=PI()*POWER(1.5,2)', 7.06858347057703],
  ['=LOG(8,2)', 3],
  ['=SUM(C2:C7)', 2016],
  ['=SUM(D3:C2)', 1681.95],
  ['=SUM(C:C)', 2016],
  ['=SUM(A2,C2,Z99)', 1200],
  ['=SUM(A1:A7)', 0],
  ['=SUM(F2:F5)', 1212.58],
  ['=SUM(F2:F6)', 712.58],
  ['=AVERAGE(C1:C8)', 403.2],
  ['=AVERAGE(Z1:Z3)', '#DIV/0!'],
  ['=MAX(C2:C7)', 1200],
  ['=MIN(C2:C8)', 0],
  ['=MAX(Z1:Z3)', 0],
  ['=MEDIAN(C2:C7)', 240],
  ['=PRODUCT(C2:C3,Z1)', 576000],
  ['=STDEV(D2:D6)', 0.855558297253904],
  ['=VAR(D2:D6)', 0.73198],
  ['=MODE(1,2,2,3)', 2],
  ['=RANK(C3,C2:C7)', 2],
  ['=LARGE(C1:C7,2)', 480],
  ['=SMALL(C1:C8,1)', 0],
  ['=PERCENTILE(D2:D6,0.25)', 0.85],
  ['=QUARTILE(D2:D6,3)', 1.2],
  ['=COUNT(A1:D7)', 10],
  ['=COUNT("3",TRUE,C2)', 3],
  ['=COUNTA(A1:D7)', 26],
  ['=COUNTBLANK(C2:C8)', 2],
  ['=SUBTOTAL(9,G2:G4)', 15],
  ['=SUMPRODUCT(C2:C6,D2:D6)', 2239.2],
  ['=SUMPRODUCT(C1:C7,D1:D7)', 2239.2],
  ['=SUMPRODUCT((B2:B6="sqft")*C2:C6*D2:D6)', 1548],
  ['=SUMPRODUCT(--(C2:C6>100))', 3],
  ['=SUMPRODUCT(ROUNDUP(C2:C6/32,0))', 64],
  ['=SUMPRODUCT(C2:C6,D2:D5)', '#VALUE!'],
  ['=SUMIF(B2:B7,"SQFT",C2:C7)', 1680],
  ['=SUMIF(A2:A7,"board*",C2:C7)', 1680],
  ['=SUMIF(C2:C7,">100")', 1920],
  ['=SUMIF(C2:C7,">="&C3)', 1680],
  ['=SUMIF(B2:B7,"<>lf",C2:C7)', 1680],
  ['=SUMIFS(C2:C7,B2:B7,"sqft",D2:D7,"<1")', 1200],
  ['=COUNTIF(A2:A7,"*(*")', 1],
  ['=COUNTIF(C2:C8,"")', 2],
  ['=COUNTIF(C2:C8,"<>")', 5],
  ['=COUNTIF(C2:C8,0)', 1],
  ['=COUNTIFS(B2:B7,"lf",C2:C7,">0")', 2],
  ['=AVERAGEIF(B2:B7,"sqft",D2:D7)', 0.975],
  ['=MAXIFS(C2:C7,B2:B7,"lf")', 240],
  ['=VLOOKUP("track",A2:D7,4,FALSE)', 2.4],
  ['=VLOOKUP("Stud*",A2:D7,3,0)', 96],
  ['=VLOOKUP("Mud",A2:D7,4,FALSE)', '#N/A'],
  ['=VLOOKUP(750,H2:I8,2)', 2.5],
  ['=VLOOKUP(-1,H2:I4,2,TRUE)', '#N/A'],
  ['=HLOOKUP("Rate",A1:D7,3,FALSE)', 1.1],
  ['=LOOKUP(1000,H2:H4,I2:I4)', 2],
  ['=MATCH("track",A2:A7,0)', 4],
  ['=MATCH(600,H2:H8)', 2],
  ['=INDEX(D2:D7,MATCH("Track",A2:A7,0))', 2.4],
  ['=INDEX(A2:D2,3)', 1200],
  ['=INDEX(A2:D7,2,3)', 480],
  ['=SUM(INDEX(C2:D6,0,2))', 5.57],
  ['=CHOOSE(2,"a","b")', 'b'],
  ['=ROW(C5)+COLUMN(C5)+ROWS(A2:B7)', 14],
  ['=IF(C2>1000,"big","small")', 'big'],
  ['=IF(B2="SQFT",1,0)', 1],
  ['=IF(Z1="",1,2)', 1],
  ['=IF(Z1=0,1,2)', 1],
  ['=IF(C2>0,C2,1/0)', 1200],
  ['=IF("x",1,2)', '#VALUE!'],
  ['=IFS(C2<0,1,C2>0,2)', 2],
  ['=SWITCH(B4,"sqft",1,"LF",2,3)', 2],
  ['=AND(C2>0,D2>0)', true],
  ['=OR(C2<0,NOT(C2>0))', false],
  ['=IFERROR(1/0,"none")', 'none'],
  ['=IFNA(VLOOKUP("Mud",A2:D7,4,FALSE),0)', 0],
  ['=ISBLANK(Z1)', true],
  ['=ISNUMBER(SEARCH("type x",A3))', true],
  ['=A2>5', true],
  ['="a"<"B"', true],
  ['=1/0', '#DIV/0!'],
  ['=SUM(1,1/0)', '#DIV/0!'],
  ['=A2*2', '#VALUE!'],
  ['=ROUND(A2,0)', '#VALUE!'],
  ['=NOSUCHFUNC(1)', '#NAME?'],
  ['=Z1+1', 1],
  ['="3"*2', 6],
  ['=A2&" - "&C2&" "&B2', 'Board 1/2" - 1200 sqft'],
  ['="x"&0.1*3', 'x0.3'],
  ['=CONCATENATE(A4,": ",C4)', 'Stud (92mm): 96'],
  ['=TEXTJOIN(", ",TRUE,B2:B8)', 'sqft, SQFT, lf, lf, ea, ls'],
  ['=LEFT(A2,5)&RIGHT(C2,2)&MID(A3,7,3)', 'Board005/8'],
  ['=LEN(TRIM("  a  b "))', 3],
  ['=UPPER(B2)&PROPER("metal stud")', 'SQFTMetal Stud'],
  ['=SUBSTITUTE("1.2.3",".","-")', '1-2-3'],
  ['=FIND("/",A2)', 8],
  ['=VALUE("12.5")', 12.5],
  ['=VALUE("abc")', '#VALUE!'],
  ['=TEXT(1234.565,"$#,##0.00")', '$1,234.57'],
  ['=TEXT(0.125,"0.0%")', '12.5%'],
  ['=TEXT(7,"000")', '007'],
  ['=TEXT(E2,"yyyy-mm-dd")', '2026-03-02'],
  ['=TEXT(E3+30,"mmm d, yyyy")', 'May 3, 2026'],
  ['=FIXED(1234.567,1)', '1,234.6'],
  ['=E3-E2', 32],
  ['=MAX(E2:E4)-MIN(E2:E4)', 243],
  ['=COUNTIF(E2:E4,">"&E2)', 2],
  ['=DATE(2026,7,1)', 46204],
  ['=DATE(2026,14,1)', 46419],
  ['=DATEVALUE("2026-07-01")', 46204],
  ['=YEAR(E2)*10000+MONTH(E2)*100+DAY(E2)', 20260302],
  ['=WEEKDAY(E2)', 2],
  ['=WEEKNUM(E3)', 14],
  ['=EDATE(E4,1)', 46356],
  ['=EOMONTH(E2,4)', 46234],
  ['=DAYS(E3,E2)', 32],
  ['=DATEDIF(E2,E4,"m")', 7],
  ['=NETWORKDAYS(E2,E3)', 25],
  ['=WORKDAY(E2,30,E3)', 46126],
  ['=YEARFRAC(E2,E4,3)', 0.665753424657534],
  ['=F2*F3*(1+F4)', 16200],
  ['=PMT(0.06/12,60,-50000)', 966.640076471396],
  ['=NPV(0.08,100,200)', 264.060356652949],
  ['=CONVERT(10,"ft","m")', 3.048],
  ['=CORREL(C2:C7,D2:D7)', -0.00402641950381842],
  ['=FORECAST(750,I2:I8,H2:H8)', 2.25],
  ['=TRIMMEAN(C2:C7,0.4)', 272],
  ['=_xlfn.RANK.AVG(C3,C2:C7)', 2],
  ['=ATAN2(12,4)', 0.321750554396642],
  ['=REPLACE(C2,1,1,"9")', '9200'],
  ['=FIXED(1.005,2)', '1.00'],
  ['=SECOND(0.5001)', 9],
  ['=CONVERT(12,"cm3","m3")', 0.000012],
  ['=DSUM(A1:D7,"qty",B1:B2)', 1680],
  ['=NPV(0.08,C6:C7,100)', 85.7338820301783],
  ['=RATE(60,-966.640076471396,50000)', 0.005],
  ['=DAYS360(46112,46446)', 328],
  ['=YEARFRAC(46081,46326)', 0.669444444444444],
  ['=NETWORKDAYS.INTL(E2,E3,11)', 29],
  ['=NORMSDIST(1)', 0.841344746068543],
  ['=PERCENTRANK(C2:C7,360)', 0.625],
  ['=GCD(3,2.5)', 1],
  ['=WEEKNUM(E4,2)', 44],
  ['=WEEKNUM(DATE(2026,7,5))', 28],
];

function resultOf(formula: string) {
  // The formula goes into J1, to the right of the data, so a whole column such as C:C does not
  // include it and form a cycle. It has to be in the first row, because the engine takes its
  // column count from there. The spread copies the header instead of extending the shared TAKEOFF,
  // and the empty last row puts row 8 inside the grid.
  const engine = new SheetEngine([[...TAKEOFF[0], formula], ...TAKEOFF.slice(1), []]);
  const value = engine.getCellValue({ row: 0, col: TAKEOFF[0].length });
  // An error is compared by its message, so the tables can list plain text such as "#N/A".
  // Floating-point remainders are removed from numbers before the comparison.
  return isError(value) ? value.message : typeof value === 'number' ? withoutNoise(value) : value;
}

// Without this, the time zone stubbed below would stay in force for the tests that follow.
afterEach(() => vi.unstubAllEnvs());

// One zone is behind UTC and the other ahead of it, and both change their clocks during the year.
// A date calculation that slipped into local time could be a day off in one of them and still look
// right in the other.
it.each(['America/Toronto', 'Pacific/Auckland'])('gives what a spreadsheet gives, in %s', zone => {
  vi.stubEnv('TZ', zone);
  // Makes sure that the stub took effect. January gives 300 minutes for Toronto and -780 for
  // Auckland; an offset of 0 would mean that the dates are being tested in UTC, where a slip into
  // local time stays hidden.
  expect(new Date(2026, 0, 1).getTimezoneOffset()).not.toBe(0);
  for (const [formula, expected] of CASES) {
    // Fractions are compared to within 9 decimals, as the listed values are themselves rounded.
    // Whole numbers, texts and booleans must match exactly.
    const isFraction = typeof expected === 'number' && !Number.isInteger(expected);
    // A soft expectation records a failure and goes on, so one run reports each formula that is
    // wrong, labelled with its text.
    expect.soft(resultOf(formula), formula).toEqual(isFraction ? expect.closeTo(expected, 9) : expected);
  }
});

// These are compared with toBe, so 1.2 must come out exactly. IFERROR gives no fallback in the
// last group because an unknown name, another sheet or an unsupported operator throws Uncomputable
// while the arguments are evaluated, before IFERROR is called.
it.each([
  // Here LibreOffice differs: it exports #VALUE! for the first two, and rounds this exact half down.
  ['=SQRT(-1)', '#NUM!'],
  ['=VLOOKUP("Track",A2:D7,5,FALSE)', '#REF!'],
  ['=MROUND(1.15,0.1)', 1.2],
  ['=1+', '#ERROR!'],
  // The function library would answer each of these with a wrong number.
  ['=RATE(60,0,1000)', '#NUM!'],
  ['=IPMT(0.06,20,5,250000)', '#NUM!'],
  ['=ACCRINT(E2,E3,E4,0.05,1000,2)', '#NAME?'],
  ['=Prices!A1', '#REF!'],
  ['=C2:C3*2', '#VALUE!'],
  ['=TEXT(C2,"# ?/8")', '#VALUE!'],
  ['="2026-03-09"-"2026-03-02"', 7],
  // A spreadsheet has a result for these, so the fallback or a 0 would be a wrong number.
  ['=IFERROR(XLOOKUP("Track",A2:A7,D2:D7),0)', '#NAME?'],
  ['=IFERROR(VLOOKUP(A2,Prices!A:B,2,FALSE),0)', '#REF!'],
  ['=IFERROR(C2*Waste,0)', '#NAME?'],
  ['=IFERROR(SUM(C2:INDEX(C2:C7,3)),0)', '#ERROR!'],
  ['=SUMIF(OFFSET(B2,0,0),"sqft")', '#NAME?'],
  ['=COUNT(INDIRECT("C2:C4"))', '#NAME?'],
])('%s is %s', (formula, expected) => expect(resultOf(formula)).toBe(expected));

const shown = (engine: SheetEngine, row: number, col = 0) => displayText(engine.getCellValue({ row, col }));

it('ends a cycle with an error that IFERROR does not hide, and recovers when it is broken', () => {
  const engine = new SheetEngine([['=A2+1'], ['=IFERROR(A1,0)'], ['=A1*2']]);
  // A3 is not part of the cycle but reads from it, so it gets the same error.
  expect([0, 1, 2].map(row => shown(engine, row))).toEqual(['#REF!', '#REF!', '#REF!']);
  // The typed text "20" is read as a number: A1 becomes 21 and A3 becomes 42. The change must also
  // clear the errors that were cached for the cycle.
  engine.setCellContent({ row: 1, col: 0 }, '20');
  expect(shown(engine, 2)).toBe('42');
});

it('works out a chain of 2,600 formulas from its far end, and the same as a cycle', () => {
  // Each cell adds 1 to the cell below it. The last one refers to A2601, which is outside the grid
  // and reads as empty, so it gives 1 and the sum grows to 2600 at A1. The chain is far longer
  // than the engine's recursion limit of 100.
  const engine = new SheetEngine(Array.from({ length: 2600 }, (_, row) => [`=SUM(A${row + 2},1)`]));
  expect(shown(engine, 0)).toBe('2600');
  // Closes the chain into a ring. The engine must still recognise the cycle although it calculates
  // the ring in pieces, so cells that wait for a deeper one have to remain marked as in progress.
  engine.setCellContent({ row: 2599, col: 0 }, '=A1');
  expect([shown(engine, 0), shown(engine, 1300)]).toEqual(['#REF!', '#REF!']);
});
