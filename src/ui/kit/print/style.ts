/** The page number in the margin: "Page 2/5". The empty top box suppresses the browser's own date and title. */
export const pageNumber = (total: string): string =>
  `@top-center { content: ""; } @bottom-right { content: "Page " counter(page) ${total}; font: 9px Arial, sans-serif; color: #555; }`;

/** Any text as a CSS string. Whatever could end the string or the style element is written as its code point. */
const cssString = (text: string): string => `"${text.replace(/["\\<>&\p{Cc}]/gu, sign => `\\${sign.codePointAt(0)!.toString(16)} `)}"`;

/** Stands for "Page 2" among the texts of `runningHeads`. */
export const PAGE_NUMBER = Symbol('page number');

type MarginBox = `${'top' | 'bottom'}-${'left' | 'center' | 'right'}`;

/** The page rules for texts in the margins of every page, or with `skipFirst` of all but the first, which has the letterhead. */
export function runningHeads(texts: Partial<Record<MarginBox, string | typeof PAGE_NUMBER>>, { skipFirst = false } = {}): string {
  const boxes = Object.entries(texts);
  const content = (text: string | symbol) => (typeof text === 'string' ? cssString(text) : '"Page " counter(page)');
  const everyPage = boxes.map(([box, text]) => `@${box} { content: ${content(text)}; font: 7.5pt Arial, sans-serif; color: #555; }`);
  const firstPage = boxes.map(([box]) => `@${box} { content: ""; }`);
  return `@page { ${everyPage.join(' ')} }\n${skipFirst ? `@page :first { ${firstPage.join(' ')} }\n` : ''}`;
}

/** The style of printed documents. Text is black so that any printer shows it; colour is used only for backgrounds. */
export const PAPER_CSS = `
* { box-sizing: border-box; margin: 0; padding: 0; color: #000 !important; }
/* Half of a table's outer line lies outside of it. */
body { padding-right: 1px; font: 11px/1.4 'Segoe UI', Arial, Helvetica, sans-serif; font-variant-numeric: tabular-nums; text-rendering: geometricPrecision; print-color-adjust: exact; }
img { max-width: 100%; }
img.logo { display: block; max-width: 240px; max-height: 40px; margin-bottom: 4px; filter: grayscale(1); }
img.chart { display: block; margin: 8px 0; border: 1px solid #ddd; border-radius: 4px; break-inside: avoid; }
h2 { margin-bottom: 10px; padding-bottom: 4px; font-size: 15px; letter-spacing: 0.5px; text-transform: uppercase; border-bottom: 1px solid #000; }
h3, h4 { margin: 14px 0 6px; font-size: 12px; letter-spacing: 0.3px; text-transform: uppercase; }
h4 { margin-top: 10px; font-size: 11px; text-transform: none; }
* + h2 { margin-top: 18px; }
.letterhead + h2 { margin-top: 0; }
h2, h3, h4 { break-inside: avoid; break-after: avoid; }
/* A heading takes room for some of its text along, or goes to the next page with it. */
:is(h2, h3, h4)::after { display: block; height: 120px; margin-bottom: -120px; content: ''; }
p { margin-bottom: 8px; white-space: pre-line; overflow-wrap: anywhere; }
ul, ol { margin: 0 0 8px 20px; }
small, .note { font-size: 9px; }

table { width: 100%; margin-bottom: 14px; border-collapse: collapse; }
thead { display: table-header-group; break-inside: avoid; }
tfoot { display: table-row-group; }
tr { break-inside: avoid; }
tr.long { break-inside: auto; }
th { padding: 5px 6px; font-size: 9px; letter-spacing: 0.06em; text-align: left; text-transform: uppercase; vertical-align: bottom; background: #f0f0f0; border: 1px solid #ccc; }
td { padding: 4px 6px; font-size: 10px; vertical-align: baseline; border: 1px solid #ddd; overflow-wrap: break-word; }
/* Line breaks stay as typed. In a cell with markup the source has line breaks of its own. */
td:not(:has(*)) { white-space: pre-line; }
td.short { white-space: nowrap; }
tr.long > td { box-decoration-break: clone; }
td.unbroken { overflow-wrap: anywhere; }
tbody > tr:nth-child(even) > td { background: #fafafa; }
.right, .num { text-align: right; }
td.right, td.num { white-space: nowrap; font-variant-numeric: tabular-nums; }
.center { text-align: center; }
.total-row > td { font-weight: bold; background: #f0f0f0 !important; border-top: 2px solid #000; }
.total-row { break-before: avoid; }
.group > td { font-weight: bold; background: #e8e8e8 !important; break-after: avoid; }
.group { break-after: avoid; }
.empty { padding: 14px; }
.by-hand > td { height: 24px; }

.badge { display: inline-block; padding: 1px 6px; font-size: 9px; font-weight: 600; white-space: nowrap; background: #fff; border: 1px solid #999; border-radius: 3px; }
.badge-green, .badge-yellow, .badge-blue, .badge-red { border-color: #000; }
.badge-red { font-style: italic; }
.label { font-size: 9px; letter-spacing: 0.05em; text-transform: uppercase; }

.letterhead, .footer, .pairs, .figures, .signatures { table-layout: fixed; }
.letterhead td, .footer td, .pairs td, .signatures td { background: none !important; border: 0; }
.letterhead { margin-bottom: 14px; border-bottom: 2px solid #000; }
.letterhead td { padding: 0 0 10px; font-size: 9px; white-space: normal; }
.letterhead td.right { font-size: 10px; }
.letterhead div { white-space: pre-line; }
.company { font-size: 15px; font-weight: bold; letter-spacing: 0.5px; text-transform: uppercase; }
.project { font-size: 12px; font-weight: bold; }
.printed { margin-top: 4px; font-size: 9px; }
.footer { margin: 14px 0 0; border-top: 1px solid #000; break-inside: avoid; }
.footer td { padding: 6px 0 0; font-size: 10px; vertical-align: middle; }
.footer .label { font-size: 8px; }
.footer .rules { font-size: 7px; }

.pairs td { padding: 3px 12px 3px 0; font-size: 11px; }
.figures { break-after: avoid; }
.figures td { padding: 8px 10px; background: none !important; border-color: #ccc; }
.figures td.none { border: 0; }
.figures .value { display: inline-block; margin: 2px 0; font-size: 16px; }
.totals { width: auto; margin: 8px 0 14px auto; }
.totals td:first-child { padding-right: 16px; }
.signatures td { padding: 34px 24px 0 0; }
.signatures .line { margin-bottom: 3px; border-top: 1px solid #000; }
.signatures .date { float: right; width: 30%; }
.clause { margin-bottom: 6px; }
.clause > * > tr > td { padding: 0; font-size: 11px; border: 0; }
.clause .n, .clause .h { font-weight: bold; text-transform: uppercase; }
.blank { display: inline-block; border-bottom: 1px solid #000; }

@media screen { body { padding: 28px 32px; } }
@media print { .no-print { display: none !important; } }
`;
