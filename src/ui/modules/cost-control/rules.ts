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

/** Stands below a table of the scopes whose forecasts do not add up to the project's. */
export const SCOPE_TOTALS_DIFFER =
  "Each scope is forecast by its own cost and progress, so their total differs from the project's EAC above.";
