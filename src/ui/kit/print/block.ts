import { disclaimerText, type Topic } from '../controls/disclaimers.tsx';
import type { Tone } from '../data/choices.ts';
import type { Figure } from '../data/figure.ts';
import { escapeHtml, Html, html } from './html.ts';
import { ledger, table, valueOrDash } from './table.ts';

const inRows = <Item>(items: readonly Item[], perRow: number): Item[][] =>
  Array.from({ length: Math.ceil(items.length / perRow) }, (_, row) => items.slice(row * perRow, (row + 1) * perRow));

/** A grid of equal-width cells; the last row is padded. */
const grid = (name: string, cells: readonly Html[], perRow: number): Html =>
  html`<table class="${name}">${inRows(cells, perRow).map(
    row => html`<tr>${row}${Array.from({ length: perRow - row.length }, () => html`<td class="none"></td>`)}</tr>`,
  )}</table>`;

export interface Clause {
  heading: string;
  body: unknown;
}

/** The building blocks of printed documents. */
export const block = {
  heading: (text: string, level: 2 | 3 | 4 = 2): Html => new Html(`<h${level}>${escapeHtml(text)}</h${level}>`),
  /** Line breaks stay as typed. */
  paragraph: (text: unknown): Html => html`<p>${text}</p>`,
  list: (items: readonly unknown[], numbered = false): Html => {
    const all = items.map(item => html`<li>${item}</li>`);
    return numbered ? html`<ol>${all}</ol>` : html`<ul>${all}</ul>`;
  },
  /** A heading with its content; nothing at all when the content is missing, false or an empty text. */
  section: (heading: string, content: unknown, level: 2 | 3 | 4 = 2): Html =>
    content ? html`${block.heading(heading, level)}${content}` : html``,
  /** Clauses numbered in the order in which they are printed: one that does not apply (`false`) takes no number. */
  clauses: (clauses: readonly (Clause | false)[], firstNumber = 1): Html =>
    html`${clauses
      .filter(clause => clause !== false)
      .map(
        ({ heading, body }, index) =>
          html`<table class="clause" width="100%"><tr><td class="n" width="4%" valign="top">${firstNumber + index}</td><td><div class="h">${heading}</div>${body}</td></tr></table>\n`,
      )}`,
  /** Labelled values, two beside each other; an empty one shows "—". */
  pairs: (values: Readonly<Record<string, unknown>>): Html =>
    grid(
      'pairs',
      Object.entries(values).map(([label, value]) => html`<td><span class="label">${label}</span><br>${valueOrDash(value)}</td>`),
      2,
    ),
  figures: (figures: readonly Figure[], perRow = 4): Html =>
    grid(
      'figures',
      figures.map(
        ({ label, value, sub }) =>
          html`<td><span class="label">${label}</span><br><b class="value">${valueOrDash(value)}</b>${sub && html`<br><small>${sub}</small>`}</td>`,
      ),
      perRow,
    ),
  badge: (text: unknown, tone: Tone = 'gray'): Html => html`<span class="badge badge-${tone}">${text}</span>`,
  table,
  ledger,
  /** Sums at the right edge. */
  totals: (values: Readonly<Record<string, unknown>>): Html =>
    html`<table class="totals">${Object.entries(values).map(
      ([label, value]) => html`<tr class="total-row"><td class="right">${label}</td><td class="right"><b>${value}</b></td></tr>`,
    )}</table>`,
  /** A line for each person to sign on, with room for the date. */
  signatures: (names: readonly string[]): Html =>
    grid(
      'signatures',
      names.map(name => html`<td><div class="line"></div>${name}<span class="date">Date</span></td>`),
      2,
    ),
  /** A line to write on, so many points wide. */
  blank: (width: number): Html => html`<span class="blank" style="width:${Number(width) || 0}pt">&nbsp;</span>`,
  /** A picture as a data address; nothing where there is none. */
  image: (source: string): Html => (source ? html`<img class="chart" src="${source}" alt="">` : html``),
  disclaimer: (topic: Topic): Html =>
    html`<div data-pp-disclaimer style="margin-top:6px;padding:4px 6px;font-size:8px;line-height:1.35;color:#555;background:#fafafa;border:0.5pt solid #bbb;border-radius:3px"><b style="color:#000">DISCLAIMER:</b> ${disclaimerText(topic)}</div>`,
  newPage: (): Html => html`<div style="break-before:page"></div>`,
};

/** A chart of the screen as a picture; the empty text where there is none. */
export function svgToDataURL(svg: SVGElement | null | undefined): string {
  if (!svg) return '';
  const copy = svg.cloneNode(true) as SVGElement;
  const { width, height } = svg.getBoundingClientRect();
  if (width > 0) copy.setAttribute('width', String(width));
  if (height > 0) copy.setAttribute('height', String(height));
  const text = new XMLSerializer().serializeToString(copy);
  return `data:image/svg+xml;base64,${btoa(Array.from(new TextEncoder().encode(text), byte => String.fromCharCode(byte)).join(''))}`;
}
