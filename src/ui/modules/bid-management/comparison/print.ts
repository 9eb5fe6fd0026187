import { formatWholeDollars } from '../../../../rules/values/money.ts';
import type { Settings } from '../../../kit/data/app-context.ts';
import { html } from '../../../kit/print/html.ts';
import { type PrintDocument, page } from '../../../kit/print/page.ts';
import { bidderTotal, COMPARISON_DIVISIONS, type Comparison, cellAmount, isLowCell, isLowTotal } from './rules.ts';

const CSS = `
.matrix { width: 100%; margin-bottom: 14pt; border-collapse: collapse; break-inside: avoid; }
.matrix :is(th, td) { padding: 5pt 7pt; border: 0.5pt solid #bbb; }
.matrix td.right { white-space: nowrap; }
.matrix .low { font-weight: bold; background: #dcfce7; print-color-adjust: exact; }
.matrix .sum { font-weight: bold; }`;

/** More columns would be too small to read, or cut off. */
const BIDDERS_A_TABLE = 12;

const cell = (amount: number, low: boolean) => html`<td class="right ${low && 'low'}">${formatWholeDollars(amount, 'not above zero')}</td>`;

export function comparisonDocument(comparison: Comparison, bidName: string | undefined, settings: Settings): PrintDocument {
  const { bidders } = comparison;
  const head = html`<h1>Bid Comparison Matrix</h1>${bidName && html`<p>${bidName}</p>`}`;
  const tables = Math.max(1, Math.ceil(bidders.length / BIDDERS_A_TABLE));
  const size = Math.ceil(bidders.length / tables);
  return page(
    { title: 'Bid Comparison', settings, head, footer: false, landscape: true, margins: '0.5in', css: CSS },
    Array.from({ length: tables }, (_, index) => matrix(comparison, bidders.slice(index * size, (index + 1) * size))),
  );
}

const matrix = (comparison: Comparison, bidders: readonly string[]) => html`<table class="matrix">
  <thead><tr><th>Division</th>${bidders.map(bidder => html`<th class="right">${bidder}</th>`)}</tr></thead>
  <tbody>
    ${COMPARISON_DIVISIONS.map(
      division =>
        html`<tr><td>${division}</td>${bidders.map(bidder => cell(cellAmount(comparison, division, bidder), isLowCell(comparison, division, bidder)))}</tr>`,
    )}
    <tr class="sum"><td>TOTAL</td>${bidders.map(bidder => cell(bidderTotal(comparison, bidder), isLowTotal(comparison, bidder)))}</tr>
  </tbody>
</table>`;
