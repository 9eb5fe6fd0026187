import { awardTaxRate } from '../law/tax.ts';
import { roundCents } from '../values/money.ts';
import { num, type Stored } from '../values/values.ts';

interface PricedEstimate {
  total_amount?: Stored;
  include_tax?: Stored;
  tax_override_pct?: Stored;
  province?: Stored;
}
type Project = { province?: Stored } | null | undefined;

/** The rate of GST/HST that an estimate's prices contain; 0 when it was priced without tax. */
export function includedTaxRate(estimate: PricedEstimate, project: Project): number {
  if (Number(estimate.include_tax) !== 1) return 0;
  const override = num(estimate.tax_override_pct, null);
  return override === null ? awardTaxRate(String(estimate.province || project?.province || 'ON').toUpperCase()) : override / 100;
}

/** The stored bid of an estimate before GST/HST, which is what a contract is worth. */
export const preTaxTotal = (estimate: PricedEstimate, project: Project): number =>
  roundCents(num(estimate.total_amount) / (1 + includedTaxRate(estimate, project)));
