import { taxPlaceOf } from '../../../../rules/billing/claim-amounts.ts';
import { type ClaimDocument, contractTypeOf } from '../../../../rules/billing/claim-documents.ts';
import { companyAddressLine } from '../../../../rules/values/company-address.ts';
import type { Project, Settings } from '../../../kit/data/app-context.ts';
import { block } from '../../../kit/print/block.ts';
import { html } from '../../../kit/print/html.ts';
import type { PrintDocument } from '../../../kit/print/page.ts';
import { columns, formHead, formPage, phoneAndEmail, signatureImage, signLine, textLines } from '../../../shared/billing/paper.ts';
import { claimRows } from './rows.ts';

const CSS = `
tbody > tr:nth-child(n) > td { background: none; border-width: 0 0 1px; }
td > i { display: block; font-size: 9px; font-weight: normal; }
.indented > td:first-child { padding-left: 20px; }
:is(.strong, .subtotal, .net) > td { font-weight: bold; }
tbody > tr:is(.subtotal, .net) > td { background: #f0f0f0; }
tbody > tr.highlighted > td { background: #fef3c7; }
tbody > tr.net > td { font-size: 13px; border-top: 2px solid #000; }
.sign > .lines { margin-bottom: 8px; }
/* The signatures never stand on a page without the total. */
table, table + p, .columns:has(.sign) { break-after: avoid; }
/* Keeps the notes whole. With "break-inside", Chromium would rather part them from the signatures. */
table + p { orphans: 50; }
`;

const BLANK = '___________________';

export function buildClaimDocumentHtml(doc: ClaimDocument, project: Partial<Project>, settings: Settings): PrintDocument {
  const type = contractTypeOf(doc);
  const labelled = (label: string, value: unknown) => html`<div class="label">${label}</div><b>${value}</b>`;
  const signatures = (party: string, signature?: unknown, name?: unknown, date?: unknown) =>
    signLine(html`<b>${party}</b>`, signature || `Signature: ${BLANK}`, `Name: ${name || BLANK}`, `Date: ${date || BLANK}`);
  return formPage({ title: `${type.doc} — Claim ${doc.claim_number}`, margins: '18mm 18mm 12mm', css: CSS }, [
    formHead(
      html`<h1>${type.doc} — Progress Claim</h1>${textLines(
        settings['company_name'] && html`<b>${settings['company_name']}</b>`,
        settings['company_tagline'],
        settings['company_address'] && companyAddressLine(settings),
        phoneAndEmail(settings),
        settings['company_website'],
        type.label,
      )}`,
      textLines(
        html`<b>Claim No. ${doc.claim_number}</b>`,
        `Claim Date: ${doc.claim_date ?? ''}`,
        doc.period_ending && `Period Ending: ${doc.period_ending}`,
      ),
    ),
    columns(
      labelled('Project', project.name),
      labelled('Status', (doc.status || 'draft').toUpperCase()),
      labelled('Contract Type', type.label),
    ),
    block.heading('Progress Claim Summary', 3),
    block.ledger(
      [{ label: 'Description' }, { label: 'Amount', align: 'right' }],
      claimRows(doc, taxPlaceOf(project, settings)).map(
        ({ label, note, amount, style }) => html`<tr class="${style}"><td>${label}<i>${note}</i></td><td class="right">${amount}</td></tr>`,
      ),
    ),
    doc.notes ? html`<p><b>Notes: </b>${doc.notes}</p>` : false,
    columns(
      signatures('Contractor', signatureImage(settings, 36), settings['contact_name'], doc.claim_date),
      signatures('Consultant / Architect'),
      signatures('Owner'),
    ),
    html`<p class="fine">This document is based on ${type.doc} — Contractor's Progress Claim. Amounts are subject to verification by the Consultant.</p>`,
  ]);
}
