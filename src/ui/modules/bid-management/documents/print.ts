import type { Settings } from '../../../kit/data/app-context.ts';
import { html, joined } from '../../../kit/print/html.ts';
import { type PrintDocument, page } from '../../../kit/print/page.ts';
import type { BidDocument } from './rules.ts';

const CSS = `
body { max-width: 6.5in; margin: 0 auto; }
h1 { font-size: 20px; }
section + section { break-inside: avoid; }
h2 { margin-top: 22px; padding-bottom: 3px; font-size: 15px; border-bottom: 1px solid #999; break-after: avoid; }
pre { font: inherit; font-size: 11px; line-height: 1.5; white-space: pre-wrap; overflow-wrap: anywhere; }`;

export const printedDocument = ({ title, projectName, sections }: BidDocument, settings: Settings): PrintDocument =>
  page(
    {
      title,
      settings,
      head: html`<h1>${title}</h1>${projectName && html`<p>Project: ${projectName}</p>`}`,
      footer: false,
      margins: '1in 1in 0.85in',
      css: CSS,
    },
    sections.map(section => html`<section><h2>${section.title}</h2><pre>${section.content}</pre></section>`),
  );

const withLineBreaks = (text: string) => joined(text.split(/\r?\n/), html`<br>`);

/** The body of the mail to bidders, which is also its attachment. */
export const mailedDocument = ({ title, sections }: BidDocument, coverNote: string): string =>
  String(html`<!DOCTYPE html><html lang="en"><head><meta charset="utf-8"></head><body style="font-family:Arial,sans-serif">
<h2>${title || 'Tender Documents'}</h2><p>${withLineBreaks(coverNote)}</p><hr>
${sections.map(section => html`<h3>${section.title}</h3><div>${withLineBreaks(section.content)}</div>\n`)}</body></html>`);
