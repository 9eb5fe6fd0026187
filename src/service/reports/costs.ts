import type { Handlers, Id } from '../../contract/operation.ts';
import type { MonthCost, reports, UncostedBill, UncostedBillSum } from '../../contract/reports.ts';
import { type CostFields, uncostedBills } from '../../rules/cost/costs.ts';
import { SQL_COST_ACTUAL, sqlConditions } from '../../rules/values/statuses.ts';
import { num, sumOf } from '../../rules/values/values.ts';
import type { Row } from '../../schema/tables.ts';
import { rows } from '../core/database.ts';
import { inTimeSlices } from '../core/time-slices.ts';
import { actualCostsByLine } from '../cost/budget.ts';

/** A project's costs as reports need them: complete, and a small answer however many entries there are. */

export const costsByMonth = (project: Id): MonthCost[] =>
  rows(
    `select substr(coalesce(nullif(entry_date, ''), payment_date), 1, 7) as month, status, category, total(amount) as amount,
       case when lower(trim(vendor)) = 'depreciation' then vendor end as vendor
     from cost_entries where project_id = ? group by 1, 2, 3, 5`,
    project,
  );

export function uncostedBillsOf(project: Id): UncostedBill[] {
  const bills = rows<UncostedBill>(
    'select id, invoice_number, vendor_name, invoice_date, paid_date, status, amount, tax_amount, total from invoices where project_id = ?',
    project,
  );
  if (bills.length === 0) return [];
  const numbered = `select invoice_number, vendor, amount, 'approved' as status from cost_entries
    where project_id = ? and invoice_number <> '' and ${SQL_COST_ACTUAL}`;
  return uncostedBills(bills, rows<CostFields>(numbered, project));
}

const { SQL_BILL_COUNTING } = sqlConditions('b');
/** Of a project's many cost entries, only those that carry the number of a bill are read. */
const ENTRIES_OF_BILLS = `select e.invoice_number, e.vendor, e.amount, 'approved' as status
  from invoices b cross join cost_entries e indexed by idx_cost_entries_number
  on e.project_id = b.project_id and e.invoice_number <> '' and lower(trim(e.invoice_number)) = lower(trim(b.invoice_number))
  where b.project_id = ? and ${SQL_BILL_COUNTING} and ${sqlConditions('e').SQL_COST_ACTUAL}`;

async function uncostedBillSums(): Promise<UncostedBillSum[]> {
  const sums: UncostedBillSum[] = [];
  const projects = rows<{ project_id: Id | null }>('select distinct project_id from invoices');
  for await (const { project_id } of inTimeSlices(projects)) {
    const bills = rows<Row<'invoices'>>(
      `select invoice_number, vendor_name, amount from invoices b where project_id is ? and ${SQL_BILL_COUNTING} order by id`,
      project_id,
    );
    if (bills.length === 0) continue;
    const uncosted = uncostedBills(bills, rows<CostFields>(ENTRIES_OF_BILLS, project_id));
    sums.push({ project_id, status: 'approved', amount: sumOf(uncosted, bill => num(bill.amount)), count: uncosted.length });
  }
  return sums;
}

export const reportCosts: Handlers<typeof reports> = {
  getActualCostsByLine: project => actualCostsByLine(project),
  getCostsByMonth: costsByMonth,
  getUncostedBills: uncostedBillsOf,
  getUncostedBillSums: uncostedBillSums,
};
