import { CCDC_5A_STAGES, CCDC_5B_STAGES, type ReleaseStage } from '../../data/holdback/release-stages.ts';
import { holdbackPeriodEnd, isPeriodOver } from '../law/jurisdictions.ts';
import { formatRatePercent, getProvinceRates, progressiveReleaseRate } from '../law/tax.ts';
import { addMoney, roundMoney, share, sumMoney } from '../values/money.ts';
import { groupBy, num, type Stored, scopeKey, sumOf } from '../values/values.ts';

/** Holdback released in tranches under the CCDC 2025 forms. A calculation aid: nothing of it is stored. */

type ReleaseStatus = 'released' | 'eligible' | 'pending';

/** The GST or HST that falls due when holdback is paid. Québec's own tax is no part of it. */
export function holdbackReleaseTax(amount: number, province = 'ON'): { tax: number; total: number; label: string } {
  const rate = progressiveReleaseRate(province);
  const tax = roundMoney(amount * rate);
  return { tax, total: addMoney(amount, tax), label: `${getProvinceRates(province).hst ? 'HST' : 'GST'} ${formatRatePercent(rate)}` };
}

function taxOnRelease(amount: number, province: string) {
  const { tax, total, label } = holdbackReleaseTax(amount, province);
  return { taxOnRelease: tax, totalOnRelease: total, taxLabel: label };
}

interface BudgetLine {
  scope?: Stored;
  original_budget?: Stored;
  total_qty?: Stored;
  completed_qty?: Stored;
  percent_complete?: Stored;
}

/** One stage for each scope of the budget, weighted by its budget, the heaviest first. */
export function scopeStagesFromBudget(lines: readonly BudgetLine[]): ReleaseStage[] {
  const budgetOf = (line: BudgetLine) => Math.max(0, num(line.original_budget));
  /** Not capped at 100, unlike that of earned value. */
  const progressOf = (line: BudgetLine) =>
    num(line.total_qty) > 0 ? (num(line.completed_qty) / num(line.total_qty)) * 100 : num(line.percent_complete);
  const total = sumOf(lines, budgetOf);
  return [...groupBy(lines, line => scopeKey(line.scope) || '(No Scope)')]
    .map(([scope, own]) => ({ scope, budget: sumOf(own, budgetOf), earned: sumOf(own, line => progressOf(line) * budgetOf(line)) }))
    .filter(({ budget }) => budget > 0)
    .sort((a, b) => b.budget - a.budget)
    .map(({ scope, budget, earned }, index) => {
      const weight = (budget / total) * 100;
      return {
        id: `scope_${index}_${scope.replace(/\W+/g, '_').toLowerCase()}`,
        label: scope,
        description: `Holdback tranche for ${scope} — ${weight.toFixed(1)}% of contract value`,
        minComplete: 100,
        releasePct: roundMoney(weight),
        // Float noise must not keep a finished scope below 100 %.
        scopePctComplete: Number((earned / budget).toPrecision(12)),
      };
    });
}

export interface StagedContract {
  ccdcForm: '5A' | '5B';
  totalContractValue: number;
  holdbackRate: number;
  province: string;
  percentComplete?: number;
  costIncurredPct?: number;
  certifiedStages?: readonly string[];
  spDate?: string | null;
  customStages?: readonly ReleaseStage[];
}

export type StagedSchedule = ReturnType<typeof progressiveReleaseSchedule>;

export function progressiveReleaseSchedule(contract: StagedContract, today: string) {
  const { ccdcForm, province, percentComplete = 0, costIncurredPct = 0, certifiedStages = [], spDate, customStages } = contract;
  const stages = customStages?.length ? customStages : ccdcForm === '5B' ? CCDC_5B_STAGES : CCDC_5A_STAGES;
  const totalHeld = roundMoney(contract.totalContractValue * contract.holdbackRate);
  // Shared rather than rounded one by one, so that the tranches add up to what is held.
  const amounts = share(
    totalHeld,
    stages.map(stage => stage.releasePct),
  );
  const isHoldbackPeriodOver = isPeriodOver(holdbackPeriodEnd(spDate, province), today);
  const schedule = stages.map((stage, index) => {
    const progress = stage.scopePctComplete ?? (stage.costMilestonePct === undefined ? percentComplete : costIncurredPct);
    const reached = progress >= (stage.costMilestonePct ?? stage.minComplete ?? 100) && (!stage.requiresSP || isHoldbackPeriodOver);
    const status: ReleaseStatus = certifiedStages.includes(stage.id) ? 'released' : reached ? 'eligible' : 'pending';
    return { ...stage, status, releaseAmount: amounts[index]!, ...taxOnRelease(amounts[index]!, province) };
  });
  const totalOf = (status: ReleaseStatus) => sumMoney(schedule.filter(stage => stage.status === status).map(stage => stage.releaseAmount));
  const totalReleasable = totalOf('eligible');
  return {
    totalHeld,
    totalAlreadyReleased: totalOf('released'),
    totalReleasable,
    taxOnNextRelease: holdbackReleaseTax(totalReleasable, province).tax,
    schedule,
  };
}

export interface Phase {
  id: number;
  label: string;
  contractValue: number | null;
  readyForTakeoverDate: string;
  released: boolean;
}

export type ScheduledPhase = ReturnType<typeof phasedReleaseSchedule>[number];

/** Form 17: each phase holds and releases by itself, once the holdback period after its takeover is over. */
export const phasedReleaseSchedule = (phases: readonly Phase[], province: string, holdbackRate: number, today: string) =>
  phases.map(phase => {
    const holdbackHeld = roundMoney(num(phase.contractValue) * holdbackRate);
    const { readyForTakeoverDate, released } = phase;
    const isReleasable = isPeriodOver(holdbackPeriodEnd(readyForTakeoverDate, province), today);
    const status: ReleaseStatus = readyForTakeoverDate && released ? 'released' : isReleasable ? 'eligible' : 'pending';
    return { ...phase, status, holdbackHeld, ...taxOnRelease(holdbackHeld, province) };
  });
