import { joinFilled } from '../../../rules/values/text.ts';
import type { Settings } from '../../kit/data/app-context.ts';
import { type Html, html } from '../../kit/print/html.ts';
import { type Frame, type PrintDocument, page, signatureOf } from '../../kit/print/page.ts';

/** Building blocks for printed claims, invoices and legal forms. These have their own headers and footers, not the report letterhead. */

const FORM_CSS = `
h1 { font-size: 1.5em; line-height: 1.2; }
td { font-size: inherit; }
.columns { display: flex; gap: 24px; margin-bottom: 14px; break-inside: avoid; }
.columns > * { flex: 1; min-width: 0; }
.columns.head { padding-bottom: 10px; border-bottom: 2px solid #000; }
.lines { white-space: pre-line; overflow-wrap: anywhere; }
.box { margin-bottom: 14px; padding: 8px 10px; border: 1px solid #999; break-inside: avoid; }
.columns > .box { margin: 0; }
.box > h3:first-child { margin-top: 0; }
.fine { font-size: 9px; }
.facts { display: grid; grid-template-columns: max-content 1fr; gap: 2px 12px; overflow-wrap: anywhere; }
.facts > dt { font-weight: bold; }
.sums { break-inside: avoid; }
.sums td { border-width: 0 0 1px; }
.sums tbody > tr > td { background: none; }
.sums .strong > td { font-weight: bold; }
.sign { margin-top: 34px; padding-top: 3px; border-top: 1px solid #000; }
.signed { margin-top: 14px; break-inside: avoid; }
.signed > img { display: block; }
`;

export const formPage = (
  frame: Pick<Frame, 'title' | 'landscape' | 'margins' | 'css'>,
  blocks: Parameters<typeof page>[1],
): PrintDocument => page({ ...frame, settings: {}, head: false, footer: false, css: FORM_CSS + (frame.css ?? '') }, blocks);

/** One line for each text that is set. */
export const textLines = (...texts: unknown[]): Html => html`${texts.filter(Boolean).map(text => html`<div class="lines">${text}</div>`)}`;

/** Blocks side by side, never split across pages. */
export const columns = (...blocks: unknown[]): Html => html`<div class="columns">${blocks.map(block => html`<div>${block}</div>`)}</div>`;

export const formHead = (left: unknown, right: unknown): Html =>
  html`<div class="columns head"><div>${left}</div><div class="right">${right}</div></div>`;

/** Labelled values; an entry that is `false` is left out. */
export const facts = (values: Record<string, unknown>): Html =>
  html`<dl class="facts">${Object.entries(values).map(([label, value]) => value !== false && html`<dt>${label}</dt><dd>${value}</dd>`)}</dl>`;

export type SumRow = [label: unknown, amount: string, style?: 'strong' | 'total-row'];

export const sums = (rows: readonly (SumRow | false)[]): Html =>
  html`<table class="sums">${rows.map(row => row && html`<tr class="${row[2]}"><td>${row[0]}</td><td class="right">${row[1]}</td></tr>`)}</table>`;

/** A line to sign on, with its caption beneath. */
export const signLine = (...caption: unknown[]): Html => html`<div class="sign">${textLines(...caption)}</div>`;

/** A deduction is printed in parentheses, except on a credit, where it is added back. */
export const deducted = (amount: number, format: (amount: number) => string): string =>
  amount < 0 ? format(-amount) : `(${format(amount)})`;

export const phoneAndEmail = (settings: Settings): string => joinFilled(' · ', settings['company_phone'], settings['company_email']);

export function signatureImage(settings: Settings, height: number): Html | undefined {
  const signature = signatureOf(settings);
  return signature ? html`<img src="${signature}" alt="Signature" style="height:${height}px">` : undefined;
}

/** The signature with the signatory's name under it; nothing where no signature is set. */
export const signedBy = (settings: Settings, height: number): Html | false =>
  Boolean(settings['signature_path']) &&
  html`<div class="signed">${signatureImage(settings, height)}${joinFilled(' · ', settings['contact_name'], settings['contact_title'])}</div>`;
