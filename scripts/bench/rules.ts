// The financial model and the ledger of a large project: 1,000 budget lines, 20,000 cost entries, 500 change orders.
import { buildProjectLedger } from '../../src/rules/accounting/ledger.ts';
import { computeFinancials } from '../../src/rules/cost/earned-value.ts';
import { reportTimes, timesOf } from '../measure.ts';

const many = <Item>(count: number, make: (index: number) => Item): Item[] => Array.from({ length: count }, (_, index) => make(index));
const scope = (index: number) => `Scope ${index % 200}`;
const division = (index: number) => String(index % 40).padStart(2, '0');
const day = (index: number) => `2026-${String((index % 12) + 1).padStart(2, '0')}-${String((index % 28) + 1).padStart(2, '0')}`;
const categories = ['material', 'labour', 'subcontract', 'Equipment', 'indirect'];

const project = { contract_value: 90_000_000, start_date: '2026-01-01', end_date: '2027-06-30' };
const budget = many(1_000, index => ({
  id: index,
  scope: scope(index),
  division_id: division(index),
  original_budget: 80_000 + index,
  percent_complete: index % 100,
  start_date: day(index),
  end_date: `2027${day(index).slice(4)}`,
}));
const costEntries = many(20_000, index => ({
  id: index,
  scope: scope(index),
  division_id: division(index),
  amount: 100 + (index % 977) / 7,
  status: index % 9 ? 'approved' : 'pending',
  category: categories[index % 5],
  vendor: `Vendor ${index % 300}`,
  invoice_number: index % 3 ? `INV-${index}` : '',
  entry_date: day(index),
}));
const changeOrders = many(500, index => ({
  id: index,
  scope: scope(index),
  division_id: division(index),
  type: index % 4 ? 'Addition' : 'Deduction',
  co_value: 1_000 + index,
  status: index % 3 ? 'approved' : 'pending',
}));
const invoices = many(3_000, index => ({
  id: index,
  invoice_number: index % 4 ? `INV-${index * 2}` : '',
  vendor_name: `Vendor ${index % 300}`,
  amount: 500,
  tax_amount: 65,
  status: 'approved',
  invoice_date: day(index),
}));
const scheduleTasks = many(2_000, index => ({ start_date: day(index), end_date: `2027${day(index).slice(4)}` }));
const arClaims = many(60, index => ({
  id: index,
  status: 'approved',
  gross_amount: 100_000,
  holdback_amount: 10_000,
  submitted_date: day(index),
}));

/** The first, cold run is told by itself, since a screen may need only one. */
function measure(name: string, limit: number, work: () => unknown): void {
  const [cold, ...warm] = timesOf(31, work);
  reportTimes(`${name}, after a first run of ${cold!.toFixed(1)} ms`, warm, limit);
}

measure('Financial model', 30, () =>
  computeFinancials({ budget, costEntries, changeOrders, invoices, scheduleTasks }, project, new Date(2026, 8, 1)),
);
measure('Project ledger', 100, () => buildProjectLedger({ costEntries, apInvoices: invoices, arClaims }));
