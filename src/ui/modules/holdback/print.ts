import { ownerTax, ownerTaxLines, taxPlaceOf } from '../../../rules/billing/claim-amounts.ts';
import { holdbackPeriod } from '../../../rules/law/jurisdictions.ts';
import { chargedRates, formatRatePercent } from '../../../rules/law/tax.ts';
import { clientOf } from '../../../rules/projects/projects.ts';
import { companyAddressLine } from '../../../rules/values/company-address.ts';
import { mediumDate, todayIso } from '../../../rules/values/dates.ts';
import { addMoney, formatLedgerCad } from '../../../rules/values/money.ts';
import { idInWords } from '../../../rules/values/text.ts';
import { num } from '../../../rules/values/values.ts';
import type { Project, Settings } from '../../kit/data/app-context.ts';
import { figure } from '../../kit/data/figure.ts';
import { companyMoney } from '../../kit/data/formats.ts';
import { block } from '../../kit/print/block.ts';
import { html } from '../../kit/print/html.ts';
import { logoImage, type PrintDocument } from '../../kit/print/page.ts';
import { facts, formHead, formPage, phoneAndEmail, signedBy, textLines } from '../../shared/billing/paper.ts';
import { type HoldbackPosition, type HoldbackRelease, holdbackTerms } from './rules.ts';

/** The invoice by which released holdback, and the tax deferred on it, is billed to the owner. */
export function buildReleaseInvoice(release: Partial<HoldbackRelease>, project: Partial<Project>, settings: Settings): PrintDocument {
  const { word, isUS } = holdbackTerms(project, settings);
  const taxPlace = taxPlaceOf(project, settings);
  const taxNumber = settings['hst_number'] || settings['gst_number'];
  const tax = isUS ? 0 : num(release.tax_amount);
  // An old invoice names the rate that it charged.
  const taxedIn = tax ? (chargedRates(taxPlace.province, tax, num(release.amount)).province ?? taxPlace.province) : taxPlace.province;
  const row = (text: string, amount: unknown, name = '') =>
    html`<tr class="${name}"><td>${text}</td><td class="right">${companyMoney(amount)}</td></tr>`;
  const css = 'body { font-size: 13px; } td { padding: 8px; } .facts { margin-bottom: 18px; } p { color: #555 !important; }';
  return formPage({ title: release.invoice_number || 'Holdback invoice', css }, [
    formHead(
      html`${logoImage(settings)}<h1>${settings['company_name']}</h1>${textLines(companyAddressLine(settings), taxNumber && `${ownerTax(0, { ...taxPlace, province: taxedIn }).label} # ${taxNumber}`)}`,
      html`<h1>${word} Release Invoice</h1>${textLines(`No. ${release.invoice_number ?? ''}`, `Date ${mediumDate(release.release_date)}`)}`,
    ),
    facts({ 'Bill to:': clientOf(project), 'Project:': project.name }),
    block.ledger(
      [{ label: 'Description' }, { label: 'Amount', align: 'right' }],
      [
        row(`${word} release — ${release.release_type ?? ''}${release.basis ? ` (${release.basis})` : ''}`, release.amount),
        ...ownerTaxLines(tax, taxPlace, num(release.amount)).map(({ label, amount }) =>
          row(`${label} on released holdback (deferred from progress claims, ETA s.168(7))`, amount),
        ),
        row('Total due', addMoney(release.amount, tax), 'total-row'),
      ],
    ),
    release.notes ? block.paragraph(release.notes) : false,
  ]);
}

export function buildHoldbackSchedule(
  { heldToDate, released, outstanding, releases }: HoldbackPosition,
  project: Partial<Project>,
  settings: Settings,
  today = todayIso(),
): PrintDocument {
  const { rule, province } = holdbackTerms(project, settings);
  const { name, days } = holdbackPeriod(province);
  const company = settings['company_name'];
  const css = '.issuer { margin-bottom: 12px; } .confidential { margin-top: 14px; padding-top: 6px; border-top: 1px solid #000; }';
  return formPage({ title: `Holdback Schedule — ${project.name}`, margins: '15mm 12mm', css }, [
    Boolean(company) &&
      html`<div class="issuer"><div class="company">${company}</div>${textLines(
        settings['company_tagline'],
        settings['company_address'] && companyAddressLine(settings),
        phoneAndEmail(settings),
        settings['company_website'],
      )}</div>`,
    formHead(
      html`<h1>${project.name}</h1>${textLines(
        `Client: ${clientOf(project) || '—'}`,
        `Location: ${project.location || '—'}`,
        `${province} — ${rule.legislation}`,
      )}`,
      html`<h1>HOLDBACK SCHEDULE</h1>${textLines(
        `Date: ${today}`,
        `Contract Value: ${formatLedgerCad(project.contract_value)}`,
        `Holdback Rate: ${formatRatePercent(rule.rate)}`,
      )}`,
    ),
    block.figures([
      figure('Held to Date', formatLedgerCad(heldToDate)),
      figure('Released', formatLedgerCad(released)),
      figure('Outstanding', formatLedgerCad(outstanding)),
      figure(`${idInWords(name)} Period`, `${days} days`),
    ]),
    block.heading('Release Log', 3),
    block.table(
      [
        { label: 'Date', value: release => mediumDate(release.release_date) },
        { key: 'release_type', label: 'Type' },
        { key: 'basis', label: 'Basis' },
        { key: 'amount', label: 'Amount', align: 'right', as: formatLedgerCad },
        { label: 'Stat. Dec.', align: 'center', value: release => (release.statutory_declaration ? '✓' : '') },
        { key: 'notes', label: 'Notes' },
      ],
      releases,
      {
        empty: 'No releases recorded',
        foot: html`<tr class="total-row"><td colspan="3">Total Released</td><td class="right">${formatLedgerCad(released)}</td><td colspan="2"></td></tr>`,
      },
    ),
    signedBy(settings, 40),
    html`<div class="columns fine confidential"><div>CONFIDENTIAL — ${project.name}</div><div class="right">${today}</div></div>`,
  ]);
}
