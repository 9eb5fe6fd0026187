import type { billing, Contract } from '../../contract/billing.ts';
import type { Handlers, Id } from '../../contract/operation.ts';
import { isChangeOrderLine } from '../../rules/changes/change-orders.ts';
import { includedTaxRate } from '../../rules/estimating/calculation.ts';
import { formatLedgerCad, roundCents } from '../../rules/values/money.ts';
import { isAgreedEstimate, SQL_CLAIM_LIVE } from '../../rules/values/statuses.ts';
import { groupBy, num, sumOf } from '../../rules/values/values.ts';
import type { Row } from '../../schema/tables.ts';
import { inTransaction, rows, run, value } from '../core/database.ts';
import { existingProject } from '../projects/existing.ts';
import { scheduleOf } from './schedule-of-values.ts';

type Line = Pick<Row<'schedule_of_values'>, 'project_id' | 'co_id' | 'description' | 'scheduled_value'>;

/** A contract value that is lower by less than 0.1 % counts as equal to its estimate. */
const CLOSE_ENOUGH = 0.999;

export const changeOrderLinesTotal = (lines: Line[]): number => sumOf(lines.filter(isChangeOrderLine), line => num(line.scheduled_value));

export const hasIssuedClaim = (project: Id): boolean =>
  value(`select 1 from progress_claims where project_id = ? and ${SQL_CLAIM_LIVE}`, project) !== undefined;

const originalPrice = ({ value, changeOrders }: Omit<Contract, 'isAgreed'>): number => roundCents(value - changeOrders);

export function contractOf(id: Id): Contract {
  const { contract_value, contract_signed_date } = existingProject(id);
  const contract = { value: num(contract_value), changeOrders: changeOrderLinesTotal(scheduleOf(id)) };
  const isAgreed = () =>
    Boolean(contract_signed_date) ||
    hasIssuedClaim(id) ||
    rows<{ status: string | null }>('select status from estimates where project_id = ?', id).some(isAgreedEstimate);
  return { ...contract, isAgreed: originalPrice(contract) > 0 && isAgreed() };
}

/** Refuses another contract price once a claim was issued. An estimate at the price that was billed can still be converted. */
export function assertContractReplaceable(project: Id, amount: number): void {
  const price = originalPrice(contractOf(project));
  if (price <= 0 || price === roundCents(amount) || !hasIssuedClaim(project)) return;
  throw new Error(
    `This project already has progress claims — converting would replace the billed contract of ${formatLedgerCad(price)}. Use a change order instead.`,
  );
}

/**
 * Sets the value of a project's base scope before GST/HST. Returns the new contract value: that plus the change orders in the
 * schedule of values.
 */
export function setContractAmount(project: Id, amount: number): number {
  const contractValue = roundCents(amount + changeOrderLinesTotal(scheduleOf(project)));
  run(
    `update projects set contract_baseline_amount = ?, contract_value = ?, updated_at = ? where id = ?`,
    roundCents(amount),
    contractValue,
    new Date().toISOString(),
    project,
  );
  return contractValue;
}

type ProjectEstimate = Pick<Row<'estimates'>, 'total_amount' | 'include_tax' | 'tax_override_pct' | 'province'> & {
  project_id: Id;
  name: string;
  contract_value: number | null;
};

const beforeTax = (estimate: ProjectEstimate): number => num(estimate.total_amount) / (1 + includedTaxRate(estimate));

export const contractValues: Handlers<typeof billing> = {
  getContract: contractOf,
  repairProjectContractValues: () =>
    inTransaction(() => {
      const lines = groupBy(
        rows<Line>('select project_id, co_id, description, scheduled_value from schedule_of_values'),
        line => line.project_id,
      );
      const latestFirst = rows<ProjectEstimate>(
        `select e.total_amount, e.include_tax, e.tax_override_pct, coalesce(nullif(e.province, ''), p.province) as province,
           p.id as project_id, p.name, p.contract_value
         from estimates e join projects p on p.id = e.project_id
         where e.total_amount > 0 and e.updated_at is not null order by datetime(e.updated_at) desc, e.id desc`,
      );
      const projects = [...groupBy(latestFirst, estimate => estimate.project_id)].flatMap(([project_id, estimates]) => {
        const changes = changeOrderLinesTotal(lines.get(project_id) ?? []);
        const ahead = estimates.find(estimate => num(estimate.contract_value) < (beforeTax(estimate) + changes) * CLOSE_ENOUGH);
        if (!ahead) return [];
        const new_value = setContractAmount(project_id, beforeTax(ahead));
        return [{ project_id, old_value: ahead.contract_value, new_value, name: ahead.name }];
      });
      return { updated: projects.length, projects };
    }),
};
