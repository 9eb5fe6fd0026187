import type { Handlers, Id } from '../../contract/operation.ts';
import type { MonthCost, reports, UncostedBill, UncostedBillSum } from '../../contract/reports.ts';
import { type CostFields, uncostedBills } from '../../rules/cost/costs.ts';
import { SQL_COST_ACTUAL, sqlConditions } from '../../rules/values/statuses.ts';
import { groupBy, num, sumOf } from '../../rules/values/values.ts';
import type { Row } from '../../schema/tables.ts';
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

type CompanyBill = Pick<Row<'invoices'>, 'project_id' | 'invoice_number' | 'vendor_name' | 'amount'>;

/** Of the company's many cost entries, only those that carry the number of a bill are read. */
function uncostedBillSums(): UncostedBillSum[] {
  const counting = sqlConditions('b').SQL_BILL_COUNTING;
  const bills = rows<CompanyBill>(`select project_id, invoice_number, vendor_name, amount from invoices b where ${counting}`);
  const entries = rows<CostFields & { project_id: Id | null }>(
    `select e.project_id, e.invoice_number, e.vendor, 'approved' as status
     from invoices b cross join cost_entries e indexed by idx_cost_entries_number
     on e.project_id = b.project_id and e.invoice_number <> '' and lower(trim(e.invoice_number)) = lower(trim(b.invoice_number))
     where ${counting} and ${sqlConditions('e').SQL_COST_ACTUAL}`,
  );
  const entriesOf = groupBy(entries, entry => entry.project_id);
  return [...groupBy(bills, bill => bill.project_id)].map(([project_id, own]) => {
    const uncosted = uncostedBills(own, entriesOf.get(project_id) ?? []);
    return { project_id, status: 'approved', amount: sumOf(uncosted, bill => num(bill.amount)), count: uncosted.length };
  });
}

export const reportCosts: Handlers<typeof reports> = {
  getActualCostsByLine: project => actualCostsByLine(project),
  getCostsByMonth: costsByMonth,
  getUncostedBills: uncostedBillsOf,
  getUncostedBillSums: uncostedBillSums,
};
