import type { Handlers, Id } from '../../contract/operation.ts';
import type { MonthCost, reports, UncostedBill } from '../../contract/reports.ts';
import { type CostFields, uncostedBills } from '../../rules/cost/costs.ts';
import { SQL_COST_ACTUAL } from '../../rules/values/statuses.ts';
import { rows } from '../core/database.ts';
import { actualCostsByLine } from '../cost/budget.ts';

/** A project's costs as reports need them: complete, and a small answer however many entries there are. */

export const costsByMonth = (project: Id): MonthCost[] =>
  rows(
    `select substr(coalesce(nullif(entry_date, ''), payment_date), 1, 7) as month, status, category, total(amount) as amount
     from cost_entries where project_id = ? group by month, status, category`,
    project,
  );

export function uncostedBillsOf(project: Id): UncostedBill[] {
  const bills = rows<UncostedBill>(
    'select id, invoice_number, vendor_name, invoice_date, status, amount, tax_amount, total from invoices where project_id = ?',
    project,
  );
  if (bills.length === 0) return [];
  const numbered = `select invoice_number, vendor, 'approved' as status from cost_entries
    where project_id = ? and invoice_number <> '' and ${SQL_COST_ACTUAL}`;
  return uncostedBills(bills, rows<CostFields>(numbered, project));
}

export const reportCosts: Handlers<typeof reports> = {
  getActualCostsByLine: project => actualCostsByLine(project),
  getCostsByMonth: costsByMonth,
  getUncostedBills: uncostedBillsOf,
};
