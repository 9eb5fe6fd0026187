import { DATA_NAME } from '../../../data/product.ts';
import { clientOf } from '../../../rules/projects/projects.ts';
import { todayIso } from '../../../rules/values/dates.ts';
import { formatLedgerCad } from '../../../rules/values/money.ts';
import { joinFilled } from '../../../rules/values/text.ts';
import type { Row } from '../../../schema/tables.ts';
import type { Project, Settings } from '../../kit/data/app-context.ts';
import { html } from '../../kit/print/html.ts';
import type { PrintDocument } from '../../kit/print/page.ts';
import { columns, facts, formPage, signLine } from '../../shared/billing/paper.ts';

export type LienWaiver = Row<'lien_waivers'>;

export interface PrintedWaiver {
  waiver: Partial<LienWaiver>;
  project: Partial<Project>;
  settings: Settings;
  today?: string;
}

export const isConditional = (waiver: Partial<LienWaiver>): boolean => waiver.waiver_type !== 'unconditional';

/** The amount as typed. A waiver drafted from a release stores a bare number, which is formatted as currency. */
export function waiverAmount({ waiver_amount }: Partial<LienWaiver>): string {
  const text = waiver_amount ?? '';
  return /^\d+(\.\d\d?)?$/.test(text) ? formatLedgerCad(text) : text;
}

/** A subcontractor's waiver gives up its own lien rights, never the company's. */
const claimantOf = ({ waiver, settings }: PrintedWaiver) => waiver.claimant_name || settings['company_name'] || '';

type Emphasis = (text: string) => unknown;

/** The waiver's wording as a list of text parts, shared by the printed document and the plain text of the mail. */
function waiverWording(printed: PrintedWaiver, bold: Emphasis, italic: Emphasis): unknown[] {
  const { waiver } = printed;
  const [amount, payer] = [bold(waiverAmount(waiver) || '$__________'), bold(waiver.payer_name || '__________')];
  const clause = isConditional(waiver)
    ? [
        ' This release is conditional upon the receipt of a cheque for ',
        amount,
        ' from ',
        payer,
        ' and upon its clearing. If the cheque is not paid on presentation, this release is void.',
      ]
    : [
        ' The undersigned acknowledges the receipt of a cheque or payment of ',
        amount,
        ' from ',
        payer,
        ' and unconditionally waives all lien rights through the period stated.',
      ];
  return [
    'The undersigned, ',
    bold(claimantOf(printed) || '[Claimant]'),
    ', in consideration of the sum described above, waives and releases every lien right, claim and demand under the Ontario ',
    italic('Construction Act, R.S.O. 1990, c. C.30'),
    ' (as amended), or any other applicable legislation, for labour, services and materials furnished to the project through the date stated.',
    ...clause,
  ];
}

/** With the notes: they can except amounts from the waiver. */
export const waiverText = (printed: PrintedWaiver): string =>
  [waiverWording(printed, String, String).join(''), printed.waiver.notes].filter(Boolean).join('\n\n');

const CSS = `
body { max-width: 780px; margin: 0 auto; font: 11pt/1.4 Arial, sans-serif; }
h1 { margin-top: 10px; }
.kind { padding: 4px 12px; font-size: 9.5pt; font-weight: bold; border-radius: 12px; }
.box { margin: 12px 0; padding: 10px 16px; }
.facts { gap: 4px 20px; align-items: baseline; }
.amount { font-size: 14pt; }
.terms { background: #f5f5f5; border: 0; }
.signatures { break-inside: avoid; }
.columns { margin: 20px 0; }
.party { min-height: 3em; }
.sign { font-size: 9pt; }
`;

export function lienWaiverDocument(printed: PrintedWaiver): PrintDocument {
  const { waiver, project, settings, today = todayIso() } = printed;
  const [title, badge, colour] = isConditional(waiver)
    ? ['CONDITIONAL LIEN WAIVER', '⚠ Conditional — Upon Clearance of Cheque', '#fef3c7']
    : ['UNCONDITIONAL LIEN WAIVER', '✓ Unconditional — Payment Received', '#dcfce7'];
  const claimant = claimantOf(printed);
  const payer = waiver.payer_name || clientOf(project);
  const signatures = (heading: string, party: string, date: string) =>
    html`<b>${heading}</b><div class="party">${party}</div>${['Authorized Signature', 'Printed Name & Title', `Date: ${date}`].map(caption => signLine(caption))}`;
  return formPage({ title, margins: '2cm', css: CSS }, [
    html`<div class="center"><span class="kind" style="background:${colour}">${badge}</span><h1>${title}</h1>${joinFilled(' · ', settings['company_name'], project.name)}</div>`,
    html`<div class="box">${facts({
      'Claimant (Waiving Party)': claimant,
      Payer: payer,
      'Project Name': project.name,
      'Project Address': project.address,
      'Contract / Invoice #': waiver.invoice_number,
      'Through Date': waiver.through_date,
      'Waiver Amount': html`<b class="amount">${waiverAmount(waiver)}</b>`,
    })}</div>`,
    html`<p>${waiverWording(
      printed,
      text => html`<b>${text}</b>`,
      text => html`<i>${text}</i>`,
    )}</p>`,
    waiver.notes ? html`<div class="box terms lines"><b>Additional Terms / Notes:</b> ${waiver.notes}</div>` : false,
    html`<div class="signatures">${columns(
      signatures('CLAIMANT / WAIVING PARTY:', claimant, today),
      signatures('RECEIVED / ACKNOWLEDGED BY:', payer, '_______________'),
    )}<p class="fine center">This waiver is prepared for reference. Consult qualified counsel on the lien waiver requirements of the applicable provincial legislation. ${DATA_NAME} is not a legal service.</p></div>`,
  ]);
}
