import { claimHoldbackPct, claimTotals, ownerTaxLines, taxPlaceOf } from '../../../rules/billing/claim-amounts.ts';
import { invoiceDueDate } from '../../../rules/billing/claim-dates.ts';
import { lineHoldbacks, linesWork, type SovLine } from '../../../rules/billing/sov-lines.ts';
import { hasConstructionAct } from '../../../rules/law/jurisdictions.ts';
import { clientOf } from '../../../rules/projects/projects.ts';
import { companyAddressLine } from '../../../rules/values/company-address.ts';
import { todayIso } from '../../../rules/values/dates.ts';
import { formatLedgerCad as money, subtractMoney } from '../../../rules/values/money.ts';
import { joinFilled, sameText } from '../../../rules/values/text.ts';
import { num } from '../../../rules/values/values.ts';
import type { Row } from '../../../schema/tables.ts';
import type { Project, Settings } from '../../kit/data/app-context.ts';
import { orDash } from '../../kit/data/formats.ts';
import { block } from '../../kit/print/block.ts';
import { html } from '../../kit/print/html.ts';
import { logoImage, type PrintDocument } from '../../kit/print/page.ts';
import { columns, deducted, formHead, formPage, phoneAndEmail, type SumRow, signedBy, sums, textLines } from './paper.ts';

export type ProgressClaim = Row<'progress_claims'>;

export interface PrintedClaim {
  claim: Partial<ProgressClaim>;
  /** From `claimPrintLines`. */
  lines: readonly SovLine[];
  project: Partial<Project>;
  settings: Settings;
  today?: string;
}

const CSS = `
body { font: 11pt/1.35 Arial, sans-serif; }
h1 { margin-bottom: 4px; font-size: 15pt; }
.head { font-size: 9.5pt; }
td { font-size: 8.5pt; }
.sums { width: 55%; margin-left: auto; }
.sums td { font-size: 10.5pt; }
.sums .total-row > td { padding: 8px 6px; font-size: 13pt; }
.fine { margin-top: 14px; }
`;

export function buildClaimInvoiceHtml({ claim, lines, project, settings, today = todayIso() }: PrintedClaim): PrintDocument {
  const holdbackPct = claimHoldbackPct(claim);
  const { work, tax, gross, holdback, net } = claimTotals(linesWork(lines), holdbackPct, num(claim.tax_amount));
  const taxPlace = taxPlaceOf(project, settings);
  const taxRows = ownerTaxLines(tax, taxPlace, work - holdback, work).map(({ label, amount }): SumRow => [label, money(amount)]);
  const holdbacks = lineHoldbacks(
    lines.map(line => num(line.this_period)),
    holdbackPct,
    holdback,
  );
  // The line that stands for a whole claim has no scheduled value.
  const amount = (label: string, value: (line: SovLine) => unknown) => ({ label, value, align: 'right', as: orDash(money) }) as const;
  return formPage({ title: `Invoice #${claim.claim_number ?? ''}`, css: CSS }, [
    formHead(
      html`${logoImage(settings)}<h1>${settings['company_name'] || '⚠ Set company name in Settings → Company Profile'}</h1>${textLines(
        settings['company_tagline'] && html`<i>${settings['company_tagline']}</i>`,
        companyAddressLine(settings),
        phoneAndEmail(settings),
        settings['company_website'],
        settings['hst_number'] && `HST/GST #: ${settings['hst_number']}`,
      )}`,
      html`<h1>PROGRESS CLAIM / INVOICE</h1>${textLines(
        html`<b>Invoice #:</b> ${claim.claim_number}`,
        html`<b>Date:</b> ${claim.invoice_date}`,
        html`<b>Due:</b> ${invoiceDueDate(claim, today)}`,
        html`<b>Terms:</b> ${claim.payment_terms}`,
      )}`,
    ),
    columns(
      textLines(
        html`<span class="label">Bill To</span>`,
        html`<b>${claim.bill_to_name || clientOf(project)}</b>`,
        claim.bill_to_address || project.client_address,
      ),
      textLines(
        html`<span class="label">Project</span>`,
        html`<b>${project.name}</b>`,
        `Period: ${joinFilled(' – ', claim.period_start, claim.period_end)}`,
      ),
    ),
    block.table<SovLine>(
      [
        // A line drafted from the budget can be called like its scope.
        { label: 'Description', value: line => joinFilled(' — ', !sameText(line.scope, line.description) && line.scope, line.description) },
        amount('Sched Value', line => line.scheduled_value),
        amount('Prev Billed', line => line.prev_billed),
        amount('This Period', line => line.this_period),
        { key: 'pct_complete', label: '% Complete', align: 'right', as: orDash((percent: number) => `${percent.toFixed(1)}%`) },
        amount('Holdback', line => line.holdback),
        amount('Net This Period', line => subtractMoney(line.this_period, line.holdback)),
      ],
      lines.map((line, index) => ({ ...line, holdback: holdbacks[index] })),
    ),
    sums([
      ['Subtotal', money(work)],
      ...taxRows,
      taxRows.length === 0 && ['Tax Excluded — amounts are pre-tax', '—'],
      ['Gross Amount', money(gross), 'strong'],
      [`Holdback (${holdbackPct}%)`, deducted(holdback, money)],
      ['NET AMOUNT DUE', money(net), 'total-row'],
    ]),
    claim.notes ? html`<p><i>Notes: ${claim.notes}</i></p>` : false,
    block.disclaimer('invoice'),
    hasConstructionAct(taxPlace.province) &&
      html`<div class="fine">This invoice is subject to ${project.province || 'Ontario'} construction lien holdback requirements under the applicable Construction Act.</div>`,
    signedBy(settings, 48),
  ]);
}
