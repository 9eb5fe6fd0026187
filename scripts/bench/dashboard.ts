// The first screen's summary of a company with 200 projects and 200,000 records. A folder named on the command line keeps the company.
import { addDaysIso, todayIso } from '../../src/rules/values/dates.ts';
import { inTransaction, statement } from '../../src/service/core/database.ts';
import { startService } from '../../tests/support/service.ts';
import { reportTimes } from '../measure.ts';

const PROJECTS = 200;
const LIMIT = 100;

/**
 * scripts/bench.mjs takes the name of the benchmark out of `process.argv`, so the folder, if there
 * is one, stands at index 2 here.
 */
const service = await startService({ userData: process.argv[2], signedIn: false });
/**
 * Read once, so that all dates refer to the same day even if midnight passes while the tables are
 * filled.
 */
const today = todayIso();

/** A day up to so many days from today, spread evenly by number. */
const day = (index: number, from: number, to: number) => addDaysIso(today, from + ((index * 7) % (to - from + 1)))!;
/**
 * A value listed twice comes up twice as often. Callers shift the index to keep two lists from
 * moving in step: `index >> 3` changes the category only after eight entries, while the status
 * changes with each.
 */
const one = <Item>(of: Item[], index: number): Item => of[index % of.length]!;

/**
 * Table name, rows for each project, and the fields of the row with a given index. The row counts
 * add up to 1,000, so 200 projects hold 200,000 records. `day` steps on by 7 within its range:
 * index 8 from -700 to 0 gives -700 + 56, which is 644 days ago.
 */
const records: Record<string, [perProject: number, fields: (index: number) => Record<string, string | number>]> = {
  cost_entries: [
    550,
    index => ({
      entry_date: day(index, -700, 0),
      amount: 100 + (index % 9_777) / 3,
      status: one(['approved', 'paid', 'pending', 'Approved', 'rejected'], index),
      category: one(['material', 'labour', 'subcontract', 'equipment', 'indirect', 'direct'], index >> 3),
      vendor: `Vendor ${index % 300}`,
      description: `Delivery ${index} for the site, checked and signed for`,
    }),
  ],
  invoices: [
    120,
    index => ({
      invoice_number: `INV-${index}`,
      due_date: day(index, -700, 40),
      status: index % 25 ? 'paid' : one(['pending', 'approved'], index),
      total: 1_130,
      vendor_name: `Vendor ${index % 300}`,
    }),
  ],
  schedule_tasks: [120, index => ({ name: `Task ${index}`, start_date: day(index, -400, 200), end_date: day(index, -390, 230) })],
  masterformat_budget: [80, index => ({ division_id: String(index % 40), scope: `Scope ${index % 20}`, original_budget: 50_000 })],
  rfis: [40, index => ({ rfi_number: index, subject: `Question ${index}`, status: one(['Closed', 'Answered', 'Closed', 'Open'], index) })],
  progress_claims: [
    24,
    index => ({
      claim_number: (index % 24) + 1,
      status: index % 12 ? 'paid' : 'submitted',
      submitted_date: day(index, -700, 0),
      period_end: day(index, -700, 0),
      gross_amount: 113_000,
      tax_amount: 13_000,
      holdback_amount: 10_000,
      net_amount: 103_000,
      sov_snapshot_json: '[]'.padEnd(4_000, ' '),
    }),
  ],
  payments: [22, index => ({ claim_id: index + 1, amount: 103_000, payment_date: day(index, -700, 0) })],
  change_orders: [25, index => ({ co_number: `CO-${index % 25}`, status: one(['approved', 'Approved', 'pending'], index), co_value: 900 })],
  permits: [8, index => ({ expiry_date: day(index, -300, 400) })],
  insurance_bonds: [5, index => ({ expiry_date: day(index, -300, 400) })],
  liens: [2, index => ({ expiry_date: day(index, -300, 60), status: 'Discharged', claimant: 'Acme', amount: 5_000 })],
  lien_holdback_releases: [4, () => ({ holdback_amount: 10_000, status: 'released' })],
};

function fill(table: string, count: number, fields: (index: number) => Record<string, string | number>): void {
  // The columns are taken from the first row alone, so `fields` must return the same names for
  // every index.
  const names = Object.keys(fields(0));
  const insert = statement(`insert into ${table} (${names.join()}) values (${names.map(name => `@${name}`).join()})`);
  for (let index = 0; index < count; index++) insert.run(fields(index));
}

// All rows go in as one transaction, which saves a commit for each of more than 200,000 inserts.
// The projects come first, as the records refer to them by the numbers 1 to 200.
inTransaction(() => {
  fill('projects', PROJECTS, index => ({
    name: `${one(['Maple', 'Cedar', 'Birch', 'Spruce'], index)} ${one(['School', 'Clinic', 'Tower', 'Depot', 'Library'], index >> 2)} ${index}`,
    client_name: `Client ${index % 40}`,
    status: one(['Active', 'Active', 'planning', 'completed'], index),
    health: one(['on-track', 'on-track', 'at-risk', 'delayed'], index >> 1),
    contract_value: 1_000_000 + index * 12_345,
    progress: index % 101,
    updated_at: new Date(Date.now() - index * 3_600_000).toISOString(),
  }));
  for (const [table, [perProject, fields]] of Object.entries(records)) {
    // Deals the records out in turn: index 0 goes to project 1, index 199 to project 200 and index
    // 200 to project 1 again. Each project gets exactly `perProject` rows, and neighbouring rows
    // of a table belong to different projects.
    fill(table, PROJECTS * perProject, index => ({ project_id: (index % PROJECTS) + 1, ...fields(index) }));
  }
});

const times: number[] = [];
// 21 calls, so that 20 remain once the first has been set apart.
for (let run = 0; run < 21; run++) {
  const started = performance.now();
  const answer = await service.api.getDashboardSummary();
  // The time is taken before the answer is checked. A failed answer ends the benchmark, so a quick
  // error cannot pass for a fast summary.
  times.push(performance.now() - started);
  if (!answer.success) throw new Error(answer.error);
}
/**
 * The first call is shown in the title only; the limit applies to the calls after it.
 */
const [cold, ...warm] = times;
const total = PROJECTS * Object.values(records).reduce((sum, [perProject]) => sum + perProject, 0);
reportTimes(`Dashboard summary over ${total} records, after a first call of ${cold!.toFixed(1)} ms`, warm, LIMIT);
service.close();
