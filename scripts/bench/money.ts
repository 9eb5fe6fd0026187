// The operations of money on one large project in a company of 200, and again with twice the rows.
import type { Answer } from '../../src/contract/operation.ts';
import { addDaysIso } from '../../src/rules/values/dates.ts';
import type { TableName } from '../../src/schema/tables.ts';
import { inTransaction } from '../../src/service/core/database.ts';
import { insertRow } from '../../src/service/core/writer.ts';
import { startService } from '../../tests/support/service.ts';

const PROJECTS = 200;
const LARGE = { lines: 500, entries: 20_000, changeOrders: 300, claims: 60, bills: 5_000 };
const ORDINARY = { lines: 40, entries: 500, changeOrders: 15, claims: 12, bills: 100 };
const MOST_GROWTH = 2.5;
const ROUNDS = 21;

const { api, close } = await startService();

const cycle = <Item>(items: Item[], index: number): Item => items[index % items.length];
const day = (index: number) => addDaysIso('2025-01-01', (index * 7) % 700);
const place = (line: number) => ({ scope: `Scope ${line}`, division_id: String(line % 25).padStart(2, '0') });

/** Adds so many rows to a project; `batch` tells a second helping from the first. */
function fill(project_id: number, size: typeof LARGE, batch: number): void {
  const add = (table: TableName, count: number, fields: (index: number) => object) => {
    for (let index = 0; index < count; index++) insertRow(table, { project_id, ...fields(index) });
  };
  const line = (index: number) => place(batch * size.lines + (index % size.lines));
  const snapshot = JSON.stringify(
    Array.from({ length: size.lines }, (_, index) => ({ ...line(index), scheduled_value: 50_000, this_period: 800 })),
  );
  add('masterformat_budget', size.lines, index => ({ ...line(index), original_budget: 50_000, percent_complete: index % 101 }));
  add('schedule_of_values', size.lines, index => ({ ...line(index), description: `Line ${index}`, scheduled_value: 60_000 }));
  add('cost_entries', size.entries, index => ({
    ...line(index),
    entry_date: day(index),
    amount: 100 + (index % 9_777) / 4,
    tax_amount: 13,
    // Every budget line meets all twenty pairs of status and category.
    status: cycle(['approved', 'paid', 'pending', 'rejected'], Math.floor(index / size.lines)),
    category: cycle(['material', 'labour', 'subcontract', 'equipment', 'indirect'], Math.floor(index / size.lines)),
    vendor: `Vendor ${index % 300}`,
    invoice_number: `${batch}-${index}`,
    description: `Delivery ${index} for the site, checked and signed for`,
  }));
  add('change_orders', size.changeOrders, index => ({
    ...line(index),
    co_number: `${batch}${index}`,
    status: cycle(['approved', 'pending'], index),
    co_value: 900,
  }));
  add('progress_claims', size.claims, index => ({
    status: cycle(['paid', 'submitted'], index),
    submitted_date: day(index),
    due_date: day(index + 4),
    gross_amount: 113_000,
    tax_amount: 13_000,
    holdback_amount: 10_000,
    net_amount: 103_000,
    sov_snapshot_json: snapshot,
  }));
  add('invoices', size.bills, index => ({
    invoice_number: `${batch}-${index}`,
    vendor_name: `Vendor ${index % 300}`,
    invoice_date: day(index),
    status: cycle(['paid', 'approved', 'pending'], index),
    amount: 1_000,
    tax_amount: 130,
    total: 1_130,
  }));
}

const projects = Array.from(
  { length: PROJECTS },
  (_, index) => insertRow('projects', { name: `Project ${index}`, contract_value: 9e6 }).id,
);
const [large] = projects;
const grow = (batch: number) =>
  inTransaction(() => {
    for (const project of projects) fill(project, project === large ? LARGE : ORDINARY, batch);
  });

const operations: [name: string, limit: number | null, call: () => Promise<Answer<unknown>>][] = [
  ['Budget roll-up', 30, () => api.getBudget(large)],
  ['Cost entry saved with its warnings', 10, () => api.addCostEntry({ project_id: large, scope: 'Scope 7', amount: 12 })],
  ['The same without a scope, which checks every line', 10, () => api.addCostEntry({ project_id: large, amount: 12 })],
  ['Portfolio aggregates', 150, () => api.getProjectFinancialAggregates()],
  ['Vendor bills without a cost entry', 150, () => api.getUncostedBillSums()],
  ['Change order saved as approved', null, () => api.saveChangeOrder({ project_id: large, co_value: 5, status: 'approved' })],
  ['Project in hand', null, () => api.getProjectInHand(large)],
  ['Receivables of the company', null, () => api.getReceivablesFromGc()],
  ['GST/HST return of a quarter', null, () => api.getGstHstReconciliation({ fromDate: '2026-01-01', toDate: '2026-03-31' })],
];

/** Growth is judged by the fastest round, which other work on the computer disturbs least. */
async function measure() {
  const figures: { median: number; fastest: number }[] = [];
  for (const [, , call] of operations) {
    const times: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      const started = performance.now();
      const answer = await call();
      times.push(performance.now() - started);
      if (!answer.success) throw new Error(answer.error);
    }
    times.sort((a, b) => a - b);
    figures.push({ median: times[ROUNDS >> 1], fastest: times[0] });
  }
  return figures;
}

grow(0);
const once = await measure();
grow(1);
const twice = await measure();
operations.forEach(([name, limit], index) => {
  const { median, fastest } = once[index];
  const growth = twice[index].fastest / fastest;
  console.log(
    `${name}: ${median.toFixed(1)} ms${limit ? ` (at most ${limit} ms)` : ''}; with twice the rows ${growth.toFixed(2)} times as long (at most ${MOST_GROWTH})`,
  );
  if ((limit && median > limit) || growth > MOST_GROWTH) process.exitCode = 1;
});
close();
