/** The frame of a proposal, and the sections that the general contractor's and the subcontractor's form share. */
import { joinFilled } from '../../../rules/values/text.ts';
import { strictNum } from '../../../rules/values/values.ts';
import { block } from '../../kit/print/block.ts';
import { type Html, html, joined } from '../../kit/print/html.ts';
import { barePage, type PrintDocument } from '../../kit/print/page.ts';
import type { ProposalContext } from './context.ts';
import { cell, formatCadCents, formatLongDate, renderPriceBox, renderTable, sumRow } from './parts.ts';
import { renderScopeOfWork } from './scope-of-work.ts';
import { lumpSumsByScope } from './scopes.ts';
import { proposalPageCss } from './styles.ts';
import { renderBasisOfPrice } from './terms.ts';

interface Section {
  content: Html;
  /** Starts a new page even when sections otherwise run on. */
  newSheet?: true;
}

/** The sections, grouped by page break. */
function flowPages(sections: readonly Section[], compact: boolean): Html[][] {
  const pages: Html[][] = [];
  for (const { content, newSheet } of sections) {
    if (newSheet || !compact || pages.length === 0) pages.push([]);
    pages.at(-1)!.push(content);
  }
  return pages;
}

export function proposalDocument(context: ProposalContext, title: string, sections: readonly Section[], formCss = ''): PrintDocument {
  const { project, company, proposalNo, today, options } = context;
  const css = proposalPageCss({ projectName: project.name, companyName: company.name, proposalNo, today }) + formCss;
  const pages = flowPages(sections, options.compactPages).map(
    contents => html`<div class="page">\n${joined(contents, html`\n<div class="sec-gap"></div>\n`)}\n</div>\n`,
  );
  return barePage({ title, css, bodyClass: 'std' }, pages);
}

/** The particulars under the letterhead, after the addressee. */
export const particulars = ({ today, project, validUntil, projectAddress, drawingDate }: ProposalContext): [string, unknown][] => [
  ['Date', today],
  ['Project', project.name],
  ['Valid Until', validUntil],
  ['Location', projectAddress],
  ['Drawings', drawingDate || '—'],
];

/** Everything that lies between direct cost and price, so that a table of them adds up. */
export function additionsToCost({ markup, options, estimate }: ProposalContext, overheadLabel: string): [label: string, amount: number][] {
  const summary = estimate.engine_summary ?? {};
  const amounts: [string, number][] = [
    [`${overheadLabel} (${options.overheadPct}%)`, markup.ohAmount],
    [`Contingency (${options.contingencyPct}%)`, markup.contAmount],
    [`Profit (${options.profitPct}%)`, markup.profitAmount],
    ['Labour burden', strictNum(summary.labourBurdenAmount)],
    [`Vendor ${summary.pstLabel || 'PST'}`, strictNum(summary.pstInCascade) + strictNum(summary.pstAfterProfit)],
    ['Cash allowances (carried at cost)', strictNum(summary.allowanceTotal)],
    ['Allowance handling', strictNum(summary.allowanceHandlingAmount)],
    ['Bond', strictNum(summary.bondAmount)],
  ];
  return amounts.filter(([, amount]) => Math.abs(amount) >= 0.005);
}

export function bidPrice(context: ProposalContext): Html {
  const { includeTax, total, tax, taxName, subtotal, price, options } = context;
  const box = renderPriceBox({
    label: `Final Bid Price ${includeTax ? '(incl. tax)' : '(excl. tax)'}`,
    amount: total,
    currency: context.company.currency,
    rows: tax > 0 ? [[`${taxName.replace('HST/GST', 'GST/HST')} included`, tax]] : [],
  });
  if (!options.showMarkupBreakdown) return box;
  return html`${box}<table class="bf keep">${[
    sumRow('row', 'Direct cost (labour + material)', subtotal, 1),
    additionsToCost(context, 'Overhead').map(([label, amount]) => sumRow('row', label, amount, 1)),
    sumRow('sub-row', 'Bid price (excl. tax)', price, 1),
  ]}</table>`;
}

export function scopeOfWork(context: ProposalContext, offer: string): Html {
  const { groupedLines, scopeBreakdown, estimate, price, options, drawingDate } = context;
  const prices = options.showLineItems ? lumpSumsByScope(groupedLines, estimate.scope_bids, price) : [];
  const scopes = groupedLines.length > 0 ? groupedLines.map((group, index) => ({ ...group, price: prices[index] })) : scopeBreakdown;
  return html`<h1>Scope of Work</h1>
${renderBasisOfPrice({ ...options, drawingDate })}
${block.section('Work Included', [block.paragraph(offer), renderScopeOfWork(scopes)])}`;
}

export function milestoneTable({ options }: ProposalContext): Html | false {
  const { milestones = [] } = options.schedule;
  const rows = milestones.map(({ label, date }) => [cell(label), cell(formatLongDate(date))]);
  return rows.length > 0 && renderTable([{ label: 'Milestone' }, { label: 'Target Date', width: 30 }], rows);
}

export const acceptBox = (
  { total, includeTax, taxName, validUntil }: ProposalContext,
  label: string,
  number: string,
  dated: string,
): Html =>
  html`<div class="accept-box"><b>${label} ${formatCadCents(total)}</b> (${includeTax ? 'incl.' : 'plus applicable'} ${taxName})
<div class="tiny">${number} &nbsp;·&nbsp; ${dated} &nbsp;·&nbsp; Valid until ${validUntil}</div></div>`;

/** Two table rows, so that the lines stay level when one name wraps. */
export function signatureBlocks(...signers: [name: string, caption: string][]): Html {
  const field = (label: Html) => html`<td class="block"><div class="line"></div>${label}</td>`;
  const signatures = signers.map(([name, caption]) => field(html`<b>${name}</b><div class="caption">${caption}</div>`));
  const printedNames = signers.map(() => field(html`<div class="caption">Print Name &amp; Title</div>`));
  return html`<table class="sig-grid"><tr>${signatures}</tr><tr>${printedNames}</tr></table>`;
}

export const registrationNumbers = ({ company }: ProposalContext): string[] =>
  Object.entries({ 'GST/HST': company.gstNumber, WSIB: company.wsibNumber }).flatMap(([name, number]) =>
    number ? `${name} # ${number}` : [],
  );

/** The acceptance stays whole on one sheet, so that no signature stands apart from the price that it accepts. */
export function acceptance(context: ProposalContext, role: string, content: readonly Html[]): Section {
  const { company } = context;
  const contact = joinFilled(' · ', company.address, company.phone, company.email);
  const numbers = registrationNumbers(context).join(' · ');
  return {
    content: html`<div class="keep"><h1>Acceptance</h1>
${content}
<div class="footer-strip"><b>${company.name || role}</b>${contact && ` · ${contact}`}${numbers && html`<br>${numbers}`}</div>
${block.disclaimer('proposal')}</div>`,
  };
}
