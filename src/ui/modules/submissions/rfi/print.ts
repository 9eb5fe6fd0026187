import { DISPLAY_NAME } from '../../../../data/product.ts';
import { mediumDate, toIsoDate } from '../../../../rules/values/dates.ts';
import { normalized, trimmed } from '../../../../rules/values/values.ts';
import { block, type Html, html, logoOf, type PrintDocument, page } from '../../../kit/index.ts';
import {
  delayClause,
  ENGINEER_OF_RECORD,
  itemNumber,
  itemReferences,
  itemsHeading,
  overallContent,
  potentialImpact,
  printedItems,
  projectPlace,
  projectTitle,
  type RfiItem,
  type RfiSources,
} from './rules.ts';

// The kit prints all text black, hence the `!important` of each colour.
const CSS = `
body { font: 10pt/1.45 Arial, Helvetica, sans-serif; }
.letterhead { margin-bottom: 8px; }
.letterhead img.logo { max-height: 42pt; filter: none; }
.letterhead .name { font-size: 14pt; font-weight: bold; }
h3 { margin-top: 12px; padding-bottom: 2px; font-size: 9pt; border-bottom: 1px solid #999; }
h3::after { height: 40px; margin-bottom: -40px; }
.pairs { margin-bottom: 0; }
.pairs td { padding-block: 2px; font-size: 10pt; line-height: 1.2; white-space: pre-line; }
.box { padding: 6pt 8pt; border: 1px solid #ccc; }
.box.response { min-height: 90pt; border-color: #1e3a5f; }
.missing { color: #666 !important; }
.figures { margin-bottom: 0; break-after: auto; }
.figures td { padding-block: 4px; background: #fef3c7 !important; border-color: #f0c36d; }
.figures .value { font-size: 11pt; }
.items { margin-bottom: 0; table-layout: fixed; }
.items td { font-size: 9.5pt; vertical-align: top; }
.items p { margin-bottom: 3px; }
.items .detail { font-size: 8.5pt; }
.urgent { color: #b91c1c !important; }
.high { color: #c2410c !important; }
.medium { color: #1e3a5f !important; }
.low { color: #15803d !important; }
.answer { break-inside: avoid; }
.items .total-row > td { padding: 0; font-weight: normal; background: none !important; border: 0; }
.signatures { margin-bottom: 0; }
.signatures td { font-size: 9pt; }
.footer { table-layout: auto; }
.footer td { font-size: 6.5pt; }
.footer .center { padding-inline: 10px; }
@media screen { body { padding: 0.55in; } }
`;

const QUESTION = 'Question / Information Requested';

const missing = (text: string) => html`<i class="missing">${text}</i>`;
const box = (content: unknown) => html`<p class="box">${content}</p>`;
const section = (heading: string, content: Html) => html`${block.heading(heading, 3)}${content}`;
const line = (text: unknown) => Boolean(text) && html`<div>${text}</div>`;

function letterhead({ rfi, settings }: RfiSources, today: string): Html {
  const logo = logoOf(settings);
  return html`<table class="letterhead" data-pp-letterhead><tr>
<td>${logo && html`<img class="logo" src="${logo}" alt="">`}${settings.company_name && html`<div class="company">${settings.company_name}</div>`}
${line(settings.company_address)}${line([settings.company_phone, settings.company_email].filter(Boolean).join(' · '))}</td>
<td class="right"><div class="name">REQUEST FOR INFORMATION</div><div class="project">RFI No. ${trimmed(rfi.rfi_number) || 'TBD'}</div>
<div>Document generated: ${today}</div></td></tr></table>`;
}

function header({ rfi, project, settings }: RfiSources): Html {
  const priority = rfi.priority || 'Medium';
  const company = rfi.submitted_by_company || settings.company_name;
  const pairs = block.pairs({
    Project: projectTitle(project),
    'Project Location': projectPlace(project),
    Subject: rfi.subject,
    'Category · Priority': html`${rfi.category || 'Clarification'} · <b class="${normalized(priority)}">${priority}</b>`,
    'Submitted By': `${rfi.submitted_by || '—'}${company ? ` — ${company}` : ''}`,
    'Submitted To': rfi.submitted_to || ENGINEER_OF_RECORD,
    'Submitted Date': mediumDate(rfi.submitted_date),
    'Required Response By': mediumDate(rfi.due_date),
  });
  return html`${pairs}${rfi.copy_to && html`<table class="pairs"><tr><td><span class="label">Copy To</span><br>${rfi.copy_to}</td></tr></table>`}`;
}

function itemTable(items: readonly RfiItem[], addressee: string, signatures: Html | false): Html {
  const detail = (text: string) => text && html`<p class="detail">${text}</p>`;
  const rows = items.map(
    (item, index) => html`<tr><td><b>${itemNumber(item, index)}</b></td>
<td><p>${item.question || missing('No question text')}</p>${detail(itemReferences(item).join('\u00a0·\u00a0'))}${detail(item.suggested_solution && `Suggested: ${item.suggested_solution}`)}</td>
<td><p>${item.response}</p></td></tr>`,
  );
  return html`<table class="items"><thead><tr><th style="width:7%">No.</th><th>${QUESTION}</th><th style="width:42%">Response by ${addressee}</th></tr></thead><tbody>${rows}${signatures && html`<tr class="total-row"><td colspan="3">${signatures}</td></tr>`}</tbody></table>`;
}

export function buildRfiHtml(sources: RfiSources, now = new Date()): PrintDocument {
  const { rfi, project, settings } = sources;
  const today = toIsoDate(now);
  const number = trimmed(rfi.rfi_number);
  const items = printedItems(rfi);
  const addressee = rfi.submitted_to || 'Architect / Engineer';
  const impact = potentialImpact(rfi);
  const references = Object.entries({
    'Spec Section': rfi.spec_section,
    'Drawing Reference': rfi.drawing_reference,
    'Detail Reference': rfi.detail_reference,
    'Location on Site': rfi.location,
  }).filter(([, value]) => trimmed(value));
  const signature = (caption: string, value: unknown) => html`<td><div class="line"></div>${caption}${value ? `: ${value}` : ''}</td>`;
  const signatures = html`<table class="signatures"><tr>${signature('Responded By', rfi.responded_by)}${signature('Date', rfi.responded_date && mediumDate(rfi.responded_date))}</tr></table>`;
  const showsOverallResponse = items.length === 0 || overallContent(rfi).response !== '';
  const footer = html`<table class="footer" data-pp-footer><tr><td>${settings.company_name || DISPLAY_NAME} — Confidential</td>
<td class="center">Failure to respond within the required period may result in delay claims${delayClause(sources)}.</td><td class="right">RFI ${number} · ${today}</td></tr></table>`;

  return page(
    {
      title: `RFI ${number} — ${project?.name || 'Project'}`,
      settings,
      head: letterhead(sources, today),
      footer,
      margins: '0.55in',
      css: CSS,
    },
    [
      header(sources),
      references.length > 0 && section('Document References', block.pairs(Object.fromEntries(references))),
      Boolean(rfi.question || items.length === 0) && section(QUESTION, box(rfi.question || missing('No question recorded.'))),
      Boolean(rfi.suggested_solution) && section('Suggested Solution by Submitter', box(rfi.suggested_solution)),
      impact &&
        section(
          'Potential Impact',
          block.figures(
            Object.entries(impact).map(([label, value]) => ({ label, value })),
            2,
          ),
        ),
      items.length > 0 && section(itemsHeading(items.length), itemTable(items, addressee, !showsOverallResponse && signatures)),
      showsOverallResponse &&
        html`<div class="answer">${section(`Response from ${addressee}`, html`<p class="box ${items.length === 0 && 'response'}">${rfi.response}</p>`)}${signatures}</div>`,
    ],
  );
}
