import type { ProjectFinancials } from '../../../rules/cost/earned-value.ts';

/** The headline figures. A project without budget lines is measured against its own budget or contract value. */
export function costControlTotals({ originalBudget, revisedBudget: revised, totalCOAmount, bac, eac }: ProjectFinancials) {
  const revisedBudget = originalBudget && revised <= 0 ? originalBudget : bac;
  const forecastCost = eac > 0 ? eac : revised || originalBudget;
  return {
    originalBudget: originalBudget || revisedBudget - totalCOAmount,
    revisedBudget,
    forecastCost,
    variance: revisedBudget - forecastCost,
  };
}
