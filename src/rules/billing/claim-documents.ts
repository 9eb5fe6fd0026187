import type { Row } from '../../schema/tables.ts';
import { addMoney, roundMoney, subtractMoney } from '../values/money.ts';
import { num, type Stored, safeJsonParse, sumOf } from '../values/values.ts';
import { claimHoldbackPct, ownerTax, type TaxPlace } from './claim-amounts.ts';

/** A progress claim drawn up on the standard form of its contract type. Only its inputs are stored. */
export type ClaimDocument = Partial<Row<'progress_claim_documents'>>;

export const CLAIM_CONTRACT_TYPES = [
  { id: 'stipulated', label: 'CCDC 2 — Stipulated Price (Lump Sum)', doc: 'CCDC A-5' },
  { id: 'cost-plus', label: 'CCDC 3 — Cost Plus', doc: 'Cost Plus Claim' },
  { id: 'unit-price', label: 'CCDC 4 — Unit Price', doc: 'Unit Price Claim' },
  { id: 'design-build', label: 'CCDC 14 — Design-Build (Stipulated)', doc: 'CCDC A-5' },
  { id: 'subcontract', label: 'CCA 1 — Subcontract (Stipulated)', doc: 'CCDC A-5' },
  { id: 'time-material', label: 'Time & Materials (T&M)', doc: 'T&M Claim' },
] as const;

export const contractTypeOf = (doc: ClaimDocument) =>
  CLAIM_CONTRACT_TYPES.find(type => type.id === doc.contract_type) ?? CLAIM_CONTRACT_TYPES[0];

export const isStipulatedPrice = (doc: ClaimDocument): boolean =>
  ['stipulated', 'design-build', 'subcontract'].includes(doc.contract_type || 'stipulated');

export interface UnitItem {
  description?: string;
  unit?: string;
  qty_completed?: number | string | null;
  unit_rate?: number | string | null;
}

function unitItemsOf(stored: unknown): UnitItem[] {
  const items = safeJsonParse<(UnitItem | null)[]>(stored);
  return Array.isArray(items) ? items.map(item => item ?? {}) : [];
}

export const unitItemAmount = (item: UnitItem): number => num(item.qty_completed) * num(item.unit_rate);

type CostBreakdown =
  | { type: 'cost-plus'; labour: number; material: number; equipment: number; sub: number; directCost: number; fee: number; feePct: number }
  | { type: 'unit-price'; items: UnitItem[] }
  | {
      type: 'time-material';
      hours: number;
      rate: number;
      labourTotal: number;
      tmMat: number;
      subtotalTM: number;
      markup: number;
      markupPct: number;
    };

type Rounding = (amount: number) => number;

const unrounded: Rounding = amount => amount;

function workOf(doc: ClaimDocument, round: Rounding): { workCompleted: number; costBreakdown: CostBreakdown | null } {
  const type = doc.contract_type;
  if (type === 'cost-plus') {
    const [labour, material, equipment, sub] = [num(doc.labour_cost), num(doc.material_cost), num(doc.equipment_cost), num(doc.sub_cost)];
    const directCost = labour + material + equipment + sub;
    const feePct = num(doc.fee_pct);
    const fee = round((directCost * feePct) / 100);
    return { workCompleted: directCost + fee, costBreakdown: { type, labour, material, equipment, sub, directCost, fee, feePct } };
  }
  if (type === 'unit-price') {
    const items = unitItemsOf(doc.unit_items);
    return { workCompleted: sumOf(items, item => round(unitItemAmount(item))), costBreakdown: { type, items } };
  }
  if (type === 'time-material') {
    const [hours, rate, tmMat, markupPct] = [num(doc.labour_hours), num(doc.labour_rate), num(doc.tm_materials), num(doc.tm_markup_pct)];
    const labourTotal = round(hours * rate);
    const subtotalTM = labourTotal + tmMat;
    const markup = round((subtotalTM * markupPct) / 100);
    return { workCompleted: subtotalTM + markup, costBreakdown: { type, hours, rate, labourTotal, tmMat, subtotalTM, markup, markupPct } };
  }
  return { workCompleted: (num(doc.contract_amount) * num(doc.work_completed_to_date)) / 100, costBreakdown: null };
}

export type ClaimDocumentTotals = ReturnType<typeof calcClaimDocument>;

/**
 * Nothing is rounded or clamped, but for the amounts that make up the work, when told how. Tax is charged on the subtotal to date, so
 * previous certificates include theirs.
 */
export function calcClaimDocument(doc: ClaimDocument & { tax_excluded?: Stored }, place: TaxPlace, round = unrounded) {
  const { workCompleted, costBreakdown } = workOf(doc, round);
  const gross = workCompleted + num(doc.materials_on_site);
  const holdback = (gross * claimHoldbackPct(doc)) / 100;
  const subtotal = gross - holdback;
  const taxIncluded = doc.tax_excluded !== 1;
  const taxRate = taxIncluded ? ownerTax(0, place).rate : 0;
  const taxAmount = subtotal * taxRate;
  const netThisClaim = subtotal + taxAmount - num(doc.previous_certificates);
  return { workCompleted, gross, holdback, subtotal, taxRate, taxAmount, netThisClaim, costBreakdown, taxIncluded };
}

/** The totals as they are shown and printed: whole cents, each sum made of the rounded amounts above it, so that a paper adds up. */
export function claimDocumentInCents(doc: ClaimDocument, place: TaxPlace): ClaimDocumentTotals {
  const exact = calcClaimDocument(doc, place, roundMoney);
  const [workCompleted, holdback, taxAmount] = [exact.workCompleted, exact.holdback, exact.taxAmount].map(roundMoney) as [
    number,
    number,
    number,
  ];
  const gross = addMoney(workCompleted, num(doc.materials_on_site));
  const subtotal = subtractMoney(gross, holdback);
  const netThisClaim = subtractMoney(subtotal + taxAmount, num(doc.previous_certificates));
  return { ...exact, workCompleted, gross, holdback, subtotal, taxAmount, netThisClaim };
}
