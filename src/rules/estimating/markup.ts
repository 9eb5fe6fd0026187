/** The markup cascade from direct cost to the bid. Every step is rounded to cents. */
import { gstHstLabel, gstHstRate, isState, provincialTaxLabel, provincialTaxRate } from '../law/tax.ts';
import { percentOf, roundMoney } from '../values/money.ts';

/** The sales taxes of a bid. In the United States none is added automatically, as on the claims that will collect the bid. */
export function bidTaxes(province: string) {
  if (isState(province)) return { pstRate: 0, pstLabel: '', gstHstRate: 0, gstHstLabel: 'Sales tax' };
  return {
    pstRate: provincialTaxRate(province),
    pstLabel: provincialTaxLabel(province),
    gstHstRate: gstHstRate(province),
    gstHstLabel: gstHstLabel(province),
  };
}

interface SummaryInputs {
  labourSubtotal: number;
  materialSubtotal: number;
  pstApplicableMaterials: number;
  /** Of the direct cost, what is equipment and what is subcontracted. */
  equipmentSubtotal: number;
  subTotal: number;
  allowanceTotal: number;
  ohAmount: number;
  ohPct: number;
  labourBurdenPct: number;
  contingencyPct: number;
  profitPct: number;
  subProfitPct: number;
  allowanceHandlingPct: number;
  bondPct: number;
  province: string;
  includeContingency: boolean;
  includeTax: boolean;
  taxOverridePct: number | null;
  /** "mark_up": before overhead; "pass_through": after profit; "absorb": not charged. */
  pstHandling: string;
}

const DEFAULT_INPUTS: SummaryInputs = {
  labourSubtotal: 0,
  materialSubtotal: 0,
  pstApplicableMaterials: 0,
  equipmentSubtotal: 0,
  subTotal: 0,
  allowanceTotal: 0,
  ohAmount: 0,
  ohPct: 0,
  labourBurdenPct: 0,
  contingencyPct: 0,
  profitPct: 0,
  subProfitPct: 0,
  allowanceHandlingPct: 0,
  bondPct: 0,
  province: 'ON',
  includeContingency: true,
  includeTax: true,
  taxOverridePct: null,
  pstHandling: 'mark_up',
};

/** Subcontracts with a profit rate of their own earn it on their bare cost; the rest earns the usual rate after its markups. */
function splitProfit(directCost: number, afterContingency: number, { subTotal, subProfitPct, profitPct }: SummaryInputs) {
  if (!(subProfitPct > 0 && directCost > 0 && subTotal > 0)) return null;
  const selfDirect = Math.max(0, directCost - subTotal);
  const markupFactor = afterContingency / directCost;
  return {
    selfDirect: roundMoney(selfDirect),
    selfAfterCont: roundMoney(selfDirect * markupFactor),
    selfProfit: percentOf(selfDirect * markupFactor, profitPct),
    subDirect: roundMoney(subTotal),
    subProfit: percentOf(subTotal, subProfitPct),
    markupFactor,
  };
}

export function calcSummary(fields: Partial<SummaryInputs>) {
  const inputs = { ...DEFAULT_INPUTS, ...fields };
  const { labourSubtotal, materialSubtotal, allowanceTotal, ohAmount, province, pstHandling, taxOverridePct } = inputs;

  const subtotal = roundMoney(labourSubtotal + materialSubtotal);
  const labourBurdenAmount = percentOf(labourSubtotal, inputs.labourBurdenPct);
  const taxes = bidTaxes(province);
  const pstAmountRaw = roundMoney(inputs.pstApplicableMaterials * taxes.pstRate);
  const pstAbsorbed = pstHandling === 'absorb' ? pstAmountRaw : 0;
  const pstAfterProfit = pstHandling === 'pass_through' ? pstAmountRaw : 0;
  const pstAmount = pstAmountRaw - pstAbsorbed;
  const pstInCascade = pstAmount - pstAfterProfit;

  const internalCost = roundMoney(subtotal + pstInCascade + labourBurdenAmount);
  const afterOverhead = roundMoney(internalCost + ohAmount);
  const contingencyAmount = inputs.includeContingency ? percentOf(afterOverhead, inputs.contingencyPct) : 0;
  const afterContingency = roundMoney(afterOverhead + contingencyAmount);
  const profitBreakdown = splitProfit(subtotal, afterContingency, inputs);
  const profitAmount = profitBreakdown
    ? roundMoney(profitBreakdown.selfProfit + profitBreakdown.subProfit)
    : percentOf(afterContingency, inputs.profitPct);
  const markedUpSubtotal = roundMoney(afterContingency + profitAmount);

  const allowanceHandlingAmount = percentOf(allowanceTotal, inputs.allowanceHandlingPct);
  const bondBase = roundMoney(roundMoney(markedUpSubtotal + pstAfterProfit) + allowanceTotal + allowanceHandlingAmount);
  const bondAmount = percentOf(bondBase, inputs.bondPct);
  const sellSubtotal = roundMoney(bondBase + bondAmount);
  const taxRate = taxOverridePct === null ? taxes.gstHstRate : taxOverridePct / 100;
  const gstHstAmount = inputs.includeTax ? roundMoney(sellSubtotal * taxRate) : 0;
  const finalTotal = roundMoney(sellSubtotal + gstHstAmount);

  const costs = labourSubtotal + materialSubtotal + labourBurdenAmount + pstAmount + allowanceTotal;
  const markups = ohAmount + contingencyAmount + profitAmount + allowanceHandlingAmount + bondAmount + gstHstAmount;
  return {
    ...inputs,
    ...taxes,
    labourSubtotal: roundMoney(labourSubtotal),
    materialSubtotal: roundMoney(materialSubtotal),
    pstApplicableMaterials: roundMoney(inputs.pstApplicableMaterials),
    subTotal: roundMoney(inputs.subTotal),
    allowanceTotal: roundMoney(allowanceTotal),
    ohAmount: roundMoney(ohAmount),
    /** The direct cost, without allowances. */
    subtotal,
    labourBurdenAmount,
    pstAmountRaw,
    pstAmount,
    pstAbsorbed,
    pstInCascade,
    pstAfterProfit,
    internalCost,
    afterOverhead,
    contingencyAmount,
    afterContingency,
    profitAmount,
    profitBreakdown,
    markedUpSubtotal,
    allowanceHandlingAmount,
    bondBase,
    bondAmount,
    /** The bid before GST/HST. */
    sellSubtotal,
    gstHstRate: taxRate,
    gstHstAmount,
    finalTotal,
    /** How far rounding has moved the bid from the sum of its parts. */
    reconcileDelta: roundMoney(Math.abs(roundMoney(costs + markups) - finalTotal)),
  };
}

export type Summary = ReturnType<typeof calcSummary>;
