import { claimHoldbackPct, ownerTax, type TaxPlace } from '../../../../rules/billing/claim-amounts.ts';
import {
  type ClaimDocument,
  type ClaimDocumentTotals,
  claimDocumentInCents,
  isStipulatedPrice,
  unitItemAmount,
} from '../../../../rules/billing/claim-documents.ts';
import { getProvinceRules, getUsRetainageRule, hasConstructionAct } from '../../../../rules/law/jurisdictions.ts';
import { roundMoney } from '../../../../rules/values/money.ts';
import { num } from '../../../../rules/values/values.ts';
import { companyMoney } from '../../../kit/data/formats.ts';
import { deducted } from '../../../shared/billing/paper.ts';

/** One row of a claim document's amounts, worded for each of its three views. */
interface ClaimRow {
  /** On paper, and in the preview unless that has its own. */
  label: string;
  note: string;
  preview?: { label?: string; note?: string };
  /** In the live summary of the form, where that differs; false: not shown there. */
  live?: string | false;
  amount: string;
  style?: 'indented' | 'strong' | 'subtotal' | 'highlighted' | 'net';
}

const row = (label: string, note: string, amount: unknown, more?: Partial<ClaimRow>): ClaimRow => ({
  label,
  note,
  amount: companyMoney(roundMoney(amount)),
  ...more,
});

const ONTARIO_ACT = 'Ontario Construction Act';

/** The statute under which holdback is kept; none in Québec, where the contract sets it. */
export function holdbackStatute({ province, isUS }: TaxPlace): string | undefined {
  if (isUS) return getUsRetainageRule(province).legislation;
  if (!hasConstructionAct(province)) return undefined;
  return (province !== 'ON' && getProvinceRules(province)?.statute.shortName) || ONTARIO_ACT;
}

function workRows(doc: ClaimDocument, { workCompleted, costBreakdown: costs }: ClaimDocumentTotals): ClaimRow[] {
  const style = 'indented';
  const total = (label: string, note: string) => row(label, note, workCompleted, { style: 'strong', live: 'Work Completed' });
  switch (costs?.type) {
    case 'cost-plus':
      return [
        row('Labour', 'Actual labour cost this period', costs.labour, { style }),
        row('Material', 'Actual material cost this period', costs.material, { style }),
        row('Equipment', 'Actual equipment cost this period', costs.equipment, { style }),
        row('Subcontractors', 'Subcontractor invoices this period', costs.sub, { style }),
        row('Direct Cost', 'Labour + Material + Equipment + Subs', costs.directCost),
        row(`Fee / Markup (${costs.feePct}%)`, `${costs.feePct}% × Direct Cost — per contract fee schedule`, costs.fee, {
          live: `Fee (${costs.feePct}%)`,
        }),
        total('Work Completed', 'Direct Cost + Fee'),
      ];
    case 'unit-price':
      return [
        ...costs.items.map((item, index) => {
          const name = item.description || `Item ${index + 1}`;
          const quantity = `${num(item.qty_completed)} ${item.unit || 'ea'}`;
          const priced = `${quantity} × ${companyMoney(num(item.unit_rate))}`;
          return row(`${name} — ${priced}`, 'Qty completed × unit rate from bid schedule', unitItemAmount(item), {
            style,
            preview: { label: `${name} (${priced})` },
            live: `${name} (${quantity})`,
          });
        }),
        total('Work Completed (Unit Price Total)', 'Sum of all unit price line items'),
      ];
    case 'time-material':
      return [
        row(`Labour (${costs.hours} hrs × ${companyMoney(costs.rate)}/hr)`, 'Actual hours × agreed hourly rate', costs.labourTotal, {
          style,
        }),
        row('Materials', 'Actual material receipts this period', costs.tmMat, { style }),
        row('Subtotal', 'Labour + Materials', costs.subtotalTM),
        row(`Markup (${costs.markupPct}%)`, `${costs.markupPct}% × Subtotal — per contract markup clause`, costs.markup),
        total('Work Completed', 'Subtotal + Markup'),
      ];
    default: {
      if (!isStipulatedPrice(doc)) return [];
      const percent = num(doc.work_completed_to_date);
      return [
        row('Contract Amount', 'From project contract value (revised budget)', doc.contract_amount),
        row(`Work Completed to Date (${percent}% of Contract)`, `${percent}% × Contract Amount`, workCompleted, {
          live: `Work Completed (${percent}%)`,
        }),
      ];
    }
  }
}

export function claimRows(doc: ClaimDocument, place: TaxPlace): ClaimRow[] {
  const totals = claimDocumentInCents(doc, place);
  const { gross, holdback, subtotal, taxAmount, netThisClaim } = totals;
  const percent = claimHoldbackPct(doc);
  const statute = holdbackStatute(place);
  const taxRows = [
    row(ownerTax(0, place).label, 'Tax on subtotal — payable per Excise Tax Act s. 168(7) at time of certified payment', taxAmount),
    row('Total This Certificate', 'Subtotal + Tax', subtotal + taxAmount, { style: 'subtotal', live: false }),
  ];
  const taxed = taxAmount !== 0;
  return [
    ...workRows(doc, totals),
    row('Materials Stored on Site', 'Materials delivered but not yet installed', doc.materials_on_site, {
      preview: { note: 'Entered by user — materials delivered but not yet installed' },
      live: 'Materials on Site',
    }),
    row('Gross Work Completed & Stored', 'Work Completed + Materials on Site', gross, { style: 'subtotal', live: 'Gross Work Completed' }),
    {
      label: statute ? `Less Statutory Holdback (${percent}% — ${statute})` : `Less Contractual Holdback (${percent}%)`,
      note: `${percent}% × Gross${statute ? ` — per ${statute}` : ''}${statute === ONTARIO_ACT ? ' s. 22' : ''}`,
      live: `Holdback (${percent}%)`,
      amount: deducted(holdback, companyMoney),
      style: 'highlighted',
    },
    row('Subtotal (Less Holdback)', 'Gross − Holdback', subtotal, { style: 'subtotal', live: 'Subtotal (less holdback)' }),
    ...(taxed ? taxRows : []),
    {
      label: 'Less Previous Progress Certificates',
      note: 'Sum of all previously certified amounts',
      live: 'Previous Certificates',
      amount: deducted(num(doc.previous_certificates), companyMoney),
    },
    row('NET AMOUNT OF THIS CLAIM', taxed ? '(Subtotal + Tax) − Previous Certificates' : 'Subtotal − Previous Certificates', netThisClaim, {
      style: 'net',
      live: 'Net This Claim',
    }),
  ];
}
