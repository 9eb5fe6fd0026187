import { expect, it } from 'vitest';
import { csvFileName, csvRecords, csvText, decodeText, readCsv, unreadColumns, withDecimalPoints } from './csv.ts';

const columns = [
  { label: 'Name, in full', value: (row: { name: string | null; amount: number }) => row.name },
  { label: 'Amount', value: (row: { name: string | null; amount: number }) => row.amount },
];
const rows = [
  { name: 'Ana "the crane" Silva\nToronto', amount: 12.5 },
  { name: null, amount: 0 },
];

it.each([
  ['json', '\n', '"Name, in full",Amount\n"Ana ""the crane"" Silva\\nToronto",12.5\n"",0'],
  ['needed', '\r\n', '"Name, in full",Amount\r\n"Ana ""the crane"" Silva\nToronto",12.5\r\n,0'],
  ['always', '\n', '"Name, in full","Amount"\n"Ana ""the crane"" Silva\nToronto","12.5"\n"","0"'],
] as const)('writes cells quoted: %s', (quote, lineEnd, text) => expect(csvText(columns, rows, { quote, lineEnd })).toBe(text));

it('keeps a text with quotes and backslashes in its cell', () => {
  const names = ['Acme",=7*191,"', 'C:\\', '\\",=1'];
  const text = csvText([{ label: 'Name', value: (name: string) => name }], names, { quote: 'json', lineEnd: '\n' });
  expect(text.split('\n').slice(1)).toEqual(['"Acme"",=7*191,"""', '"C:\\\\"', '"\\\\"",=1"']);
  expect(readCsv(text).map(cells => cells.length)).toEqual([1, 1, 1, 1]);
});

it('reads back what it wrote, whatever the cells hold', () => {
  const [, first] = readCsv(csvText(columns, rows));
  expect(first).toEqual(['Ana "the crane" Silva\nToronto', '12.5']);
});

it('takes a field from the best column that has a value, whatever the marks and line ends of the file', () => {
  const text = '\ufeffCompany, VENDOR ,Postal Code\r\nNorthline,,M5V 3A8\r\n\r\n,,\r\nNorthline,Beaver Steel\r\n';
  expect(csvRecords(text, { name: ['vendor', 'company'], postal: ['postal_code'] })).toEqual([
    [2, { name: 'Northline', postal: 'M5V 3A8' }],
    [5, { name: 'Beaver Steel', postal: '' }],
  ]);
});

it.each([
  ['below a title', 'Acme Inc.\nVendor List\n\nVendor;Phone;Fax\nBeaver Steel;555;556', 5],
  ['in the first line, with a single known one', '\nVendor;Fax\nBeaver Steel;556', 3],
])('finds the headings %s', (_where, text, row) => {
  const aliases = { name: ['vendor'], phone: ['phone'] };
  expect(csvRecords(text, aliases)).toMatchObject([[row, { name: 'Beaver Steel' }]]);
  expect(unreadColumns(text, aliases)).toEqual(['Fax']);
});

it('reads files saved by older French-locale programs', () => {
  const bytes = Buffer.from('Vendor;Notes\r\n"Façades; Côté";12,5 m\r\n', 'latin1');
  const text = decodeText(new Uint8Array(bytes).buffer);
  expect(csvRecords(text, { name: ['vendor'], notes: ['notes'] })).toEqual([[2, { name: 'Façades; Côté', notes: '12,5 m' }]]);
});

it('names files after the project', () => {
  const day = new Date(2026, 0, 15);
  expect(csvFileName('DailyReports', 'Main St. Tower #2', day)).toBe('Main_St_Tower_2_DailyReports_2026-01-15.csv');
  expect(csvFileName('DailyReports', undefined, day)).toBe('Project_DailyReports_2026-01-15.csv');
});

it('takes a quote inside a cell for an inch mark', () => {
  expect(readCsv('Acme,1/2" drywall\nBirch,"5/8"" board, taped"\nCedar,studs')).toEqual([
    ['Acme', '1/2" drywall'],
    ['Birch', '5/8" board, taped'],
    ['Cedar', 'studs'],
  ]);
});

it.each(['studs', '1/2" board'])('loses no line after a stray quote, with %s below it', name => {
  expect(readCsv(`",20\n${name},30`)).toEqual([
    ['"', '20'],
    [name, '30'],
  ]);
});

it('takes the separator that the first line names', () =>
  expect(readCsv('\ufeffsep=;\r\nName, type;Qty\r\nDoor;2')).toEqual([
    ['Name, type', 'Qty'],
    ['Door', '2'],
  ]));

it('escapes text that a spreadsheet would run as a formula, and leaves numbers alone', () => {
  const cells = ['=1+1', '@SUM(A1)', '-2+3', '-12.50', -7];
  expect(csvText([{ label: 'Cell', value: (cell: string | number) => cell }], cells).split('\r\n')).toEqual([
    'Cell',
    "'=1+1",
    "'@SUM(A1)",
    "'-2+3",
    '-12.50',
    '-7',
  ]);
});

it.each([
  [';', '12,375', '12.375'],
  [';', '1 200,5', '1 200.5'],
  [';', '1,234,567', '1,234,567'],
  [';', '0.85', '0.85'],
  [',', '12,375', '12,375'],
  [';', '1.250,5', '1250.5'],
])('between "%s", takes the number %s for %s', (separator, number, read) =>
  expect(withDecimalPoints(separator, [['12,5 mm', number]], [1])).toEqual([['12,5 mm', read]]),
);
