/*
 * Fills an already open company database with enough rows for benchmarks, in two stages. The first
 * stage writes two projects row by row, one large and one ordinary, then clones the ordinary one
 * into the remaining projects with SQL. The second stage takes the ids that the first returned,
 * runs the sample fillers, saves time clock entries through the API and generates rows for tables
 * that are still empty. It has to come second, because it derives payments from the invoices and
 * claims of the first stage and tests which tables have rows by then.
 */
import type { Api } from '../../src/contract/index.ts';
import type { Id } from '../../src/contract/operation.ts';
import { addDaysIso, todayIso } from '../../src/rules/values/dates.ts';
import type { Columns } from '../../src/schema/columns.ts';
import { type TableName, tables } from '../../src/schema/tables.ts';
import { database, inTransaction, run, value } from '../../src/service/core/database.ts';
import { rowInserter } from '../../src/service/estimating/row-inserter.ts';
import { data } from './answer.ts';
import { LEFT, sampleOf } from './every-table.ts';
import fillDrawings from './sample/drawings.ts';
import fillEstimates from './sample/estimating.ts';
import fillProposals from './sample/proposals.ts';
import type { Sample } from './sample.ts';

const PROJECTS = 200;
const LARGE = { lines: 500, entries: 20_000, bills: 5_000, changeOrders: 300, claims: 60, orders: 400, tasks: 500, rfis: 400 };
/**
 * These counts add up to 4,897 rows, so 199 projects of this size give 974,503. This size, not the
 * large one, decides the total.
 */
const ORDINARY = { lines: 40, entries: 4_000, bills: 600, changeOrders: 15, claims: 12, orders: 60, tasks: 100, rfis: 70 };
const BIDS = 2_000;
const SCOPES = 50;
/**
 * Has to stay above the highest direct index into the list of days: task 499 ends at `days[513]`.
 */
const DAYS = 700;

interface LargeCompany {
  largeProject: Id;
  projects: Id[];
  rows: number;
}

/**
 * Wraps around at the end of the list. An empty list gives undefined in spite of the type.
 */
const cycle = <Item>(items: readonly Item[], index: number): Item => items[index % items.length]!;

/** Copies the second project's rows to all later ones, which is many times as fast as inserting them one by one. */
function copyToOtherProjects(table: TableName, [, model, ...others]: Id[]): number {
  // Without `id` each copy gets a key of its own, and `project_id` is bound separately for each
  // target project.
  const names = Object.keys(tables[table].columns).filter(name => name !== 'id' && name !== 'project_id');
  // The order by rowid lets the copies follow the order in which the model's rows were inserted.
  database().exec(`create temp table model as select ${names} from ${table} where project_id = ${model} order by rowid`);
  // `*` matches the named columns only because the temporary table was created from the same list.
  // A row that breaks a uniqueness rule is skipped and is missing from `changes`.
  const copy = database().prepare(`insert or ignore into ${table} (project_id, ${names}) select ?, * from model`);
  const copied = others.reduce((sum, project) => sum + copy.run(project).changes, 0);
  // The next table creates its model under the same name, which would fail if this one still
  // existed.
  database().exec('drop table model');
  return copied;
}

/**
 * Fills the open company for benchmarks: 200 projects and a million rows over the last two years. The first project is
 * the large one, with 20,000 cost entries; the others have 4,000 each.
 */
export function fillLargeCompany(): LargeCompany {
  // Oldest first: index 0 is 700 days ago and index 699 is yesterday.
  const days = Array.from({ length: DAYS }, (_, index) => addDaysIso(todayIso(), index - DAYS)!);
  // 13 and 700 have no common factor, so 700 successive indexes meet every day once instead of
  // arriving in date order.
  const day = (index: number) => cycle(days, index * 13);
  const projectTables = new Set<TableName>();
  let rows = 0;

  function add(table: TableName, count: number, fields: (index: number) => object, links: object = {}): Id[] {
    const insert = rowInserter(table);
    rows += count;
    return Array.from({ length: count }, (_, index) => insert(fields(index), links));
  }

  function fillProject(project_id: Id, size: typeof LARGE): void {
    // Remembers the table as well, so that a table filled through here is also copied to the later
    // projects.
    const own = (table: TableName, count: number, fields: (index: number) => object) => {
      projectTables.add(table);
      add(table, count, fields, { project_id });
    };
    // Index 137 of 500 lines gives Scope 37 in division 03. Indexes that differ by `size.lines`
    // give the same pair, which ties costs, change orders and orders to an existing budget line.
    const line = (index: number) => {
      const number = index % size.lines;
      return { scope: `Scope ${number % SCOPES}`, division_id: String(Math.floor(number / SCOPES) + 1).padStart(2, '0') };
    };
    const vendor = (index: number) => `Vendor ${index % 300}`;
    own('masterformat_budget', size.lines, index => ({ ...line(index), original_budget: 8e6 / size.lines, percent_complete: index % 101 }));
    // Entries 0 to 499 of the large project are all approved material, one for each line; entry
    // 500 returns to the first line as paid labour. Each line gets 40 entries there and 100 in an
    // ordinary project.
    own('cost_entries', size.entries, index => ({
      ...line(index),
      entry_date: day(index),
      amount: 100 + (index % 977) / 4,
      tax_amount: 13,
      // Every budget line meets all twenty pairs of status and category.
      status: cycle(['approved', 'paid', 'pending', 'rejected'], Math.floor(index / size.lines)),
      category: cycle(['material', 'labour', 'subcontract', 'equipment', 'indirect'], Math.floor(index / size.lines)),
      vendor: vendor(index),
      invoice_number: `INV-${index}`,
      description: `Delivery ${index} for the site, checked and signed for`,
    }));
    // Number and vendor follow the same formulas as in the cost entries, so invoice 7 and cost
    // entry 7 both carry INV-7 and Vendor 7.
    own('invoices', size.bills, index => ({
      invoice_number: `INV-${index}`,
      vendor_name: vendor(index),
      invoice_date: day(index),
      status: cycle(['paid', 'approved', 'pending'], index),
      amount: 200,
      tax_amount: 26,
      total: 226,
    }));
    own('change_orders', size.changeOrders, index => ({
      ...line(index),
      co_number: index + 1,
      status: cycle(['approved', 'pending'], index),
      co_value: 900,
    }));
    // The gross amount includes the tax: 100,000 and 11,700 make 111,700, and less the holdback of
    // 10,000 that leaves 101,700.
    own('progress_claims', size.claims, index => ({
      claim_number: index + 1,
      status: cycle(['paid', 'submitted'], index),
      submitted_date: day(index),
      gross_amount: 111_700,
      tax_amount: 11_700,
      holdback_amount: 10_000,
      net_amount: 101_700,
    }));
    own('purchase_orders', size.orders, index => ({
      ...line(index),
      po_number: `PO-${index}`,
      vendor_name: vendor(index),
      status: 'issued',
      amount: 2_500,
    }));
    // The predecessor is the `wbs` of the task before, as `wbs` is one above the index. Every
    // tenth task has none, which makes chains of ten.
    own('schedule_tasks', size.tasks, index => ({
      name: `Task ${index}`,
      wbs: String(index + 1),
      predecessor: index % 10 ? String(index) : null,
      start_date: days[index],
      end_date: days[index + 14],
    }));
    own('rfis', size.rfis, index => ({ rfi_number: index + 1, subject: `Question ${index}`, status: cycle(['open', 'closed'], index) }));
  }

  // The indexes of so many rows do not fit the usual page cache, and would be written out again and again.
  const usualCache = database().pragma('cache_size', { simple: true });
  // A negative size counts in KiB instead of pages, so this allows about 600 MB.
  database().pragma('cache_size = -600000');
  const company = inTransaction(() => {
    const projects = add('projects', PROJECTS, index => ({
      name: `Project ${index + 1}`,
      client_name: `Client ${index % 30}`,
      status: cycle(['active', 'active', 'active', 'planning', 'completed'], index),
      health: cycle(['on-track', 'on-track', 'at-risk'], index),
      province: cycle(['ON', 'BC', 'AB', 'QC'], index),
      contract_value: 7.5e6 + (index % 20) * 1e5,
      progress: index % 101,
      start_date: days[index],
      end_date: addDaysIso(days[index], DAYS),
    }));
    fillProject(projects[0]!, LARGE);
    fillProject(projects[1]!, ORDINARY);
    // Needs the second project complete, since that is the model. The large project is never
    // copied.
    for (const table of projectTables) rows += copyToOtherProjects(table, projects);
    // Belongs to no project, so it is added once and stays out of the copying.
    add('bid_tracker', BIDS, index => ({
      project_name: `Tender ${index}`,
      client: `Client ${index % 30}`,
      status: cycle(['Won', 'Lost', 'Lost', 'Submitted'], index),
      bid_due_date: day(index),
      bid_amount: 500_000 + index,
      winning_amount: 480_000,
    }));
    return { largeProject: projects[0]!, projects, rows };
  });
  database().pragma(`cache_size = ${usualCache}`);
  return company;
}

/** Rows of the large project, or of the company where a table has no project. Any other project has a fiftieth. */
const USUAL_ROWS = 200;
/**
 * A table that is not listed gets `USUAL_ROWS`. A zero is kept by the `??` in `fillTable` and
 * leaves the table empty.
 */
const ROWS: Partial<Record<TableName, number>> = {
  action_items: 1_000,
  audit_log: 10_000,
  bonding_capacity: 1,
  ccdc_contracts: 20,
  component_library: 3_000,
  crew_time_sheets: 5_000,
  daily_reports: 700,
  deficiency_items: 1_500,
  documents: 2_000,
  equipment_allocations: 1_000,
  equipment_dvir: 5_000,
  estimates: 50,
  financing_sources: 5,
  inventory_items: 2_000,
  inventory_transactions: 2_000,
  journal_entries: 2_000,
  lessons_learned: 100,
  lead_activities: 5_000,
  leads: 1_000,
  overhead_pools: 24,
  proposals: 50,
  site_photos: 1_000,
  site_visitors: 2_000,
  submittals: 500,
  task_dependencies: 0,
  time_clock_store: 0,
  vendors: 2_000,
  worker_certifications: 1_500,
  workers: 500,
  workforce_schedules: 5_000,
};
/** Values without which the module's first view would show none of the rows. */
const FIXED: Partial<Record<TableName, Record<string, string>>> = {
  audit_log: { action: 'UPDATE', timestamp: new Date().toISOString() },
  ccdc_contracts: { ccdc_type: 'CCDC 2' },
  documents: { folder: 'Contracts' },
  lessons_learned: { category: 'Schedule' },
};
/** Filled although they have rows already, or the sample company leaves them alone. */
const ALSO_FILLED: TableName[] = ['audit_log', 'ccdc_contracts', 'component_library', 'estimates', 'proposals'];
const DISTINCT_ROWS = 90;
/**
 * Twenty workers a day make this 250 days.
 */
const PUNCHES = 5_000;

/** Generated rows for one table. Names and numbers are unique, dates spread over two years, links point to the large project's rows. */
function fillTable(table: TableName, seed: number, { largeProject, projects }: LargeCompany, days: string[]): number {
  // An `id` that is not the key stays in, because the database would not number it.
  const columns = Object.entries(tables[table].columns as Columns).filter(([name, { isKey }]) => name !== 'id' || !isKey);
  const samples = Array.from({ length: DISTINCT_ROWS }, (_, row) => columns.map(([name, column]) => sampleOf(name, column, row, seed)));
  const insert = database().prepare(`insert or ignore into ${table} (${columns.map(([name]) => name)}) values (${columns.map(() => '?')})`);
  // Chooses one maker per column before any row is made. The order of the tests matters: a fixed
  // value wins over everything, and `project_id` must be caught before the general rule for `_id`.
  const makers = columns.map(([name, { holds, type, notNull }], index): ((row: number, project: Id) => unknown) => {
    const sample = (row: number) => cycle(samples, row)[index];
    const fixed = FIXED[table]?.[name];
    if (fixed) return () => fixed;
    if (name === 'project_id') return (_row, project) => (type === 'TEXT' ? String(project) : project);
    // Assumes that the linked table numbers its rows from 1: with a count of 1,000, row 250 links
    // to 51. Other projects get null where the column allows it, so they don't point into the
    // large project. `count` is declared below, but is read only once rows are made.
    if (type === 'INTEGER' && name.endsWith('_id'))
      return (row, project) => (project === largeProject || notNull ? 1 + (row % Math.min(USUAL_ROWS, count)) : null);
    if (holds === 'date') return row => cycle(days, row);
    // Samples repeat after `DISTINCT_ROWS` rows. Without the number, repeated names could be
    // ignored by the insert as duplicates.
    if (type === 'TEXT' && /^name$|^company_name$|_number$|^sku$/.test(name)) return row => `${sample(row)} ${row + 1}`;
    return sample;
  });
  const count = ROWS[table] ?? USUAL_ROWS;
  const belongsToProject = 'project_id' in tables[table].columns;
  let added = 0;
  for (const project of belongsToProject ? projects.slice(0, 2) : [largeProject]) {
    // Rounding up leaves the second project at least one row to copy: a count of 20 gives 1, and
    // 5,000 gives 100.
    const own = project === largeProject ? count : Math.ceil(count / 50);
    for (let row = 0; row < own; row++) added += insert.run(makers.map(make => make(row, project))).changes;
  }
  return added + (belongsToProject ? copyToOtherProjects(table, projects) : 0);
}

/** Gives every other module of a large company its rows too, most of them in the large project. Returns how many were added. */
export async function fillEveryModule(api: Api, company: LargeCompany): Promise<number> {
  const day = (days: number) => addDaysIso(todayIso(), days)!;
  // Only these two names have an id here. The cast hides that any other would read as undefined.
  const projects = { school: company.largeProject, clinic: company.projects[1] } as Sample['projects'];
  for (const fill of [fillEstimates, fillProposals, fillDrawings]) await fill({ api, day, projects });

  const punches = Array.from({ length: PUNCHES }, (_, index) => {
    // A time without a zone is read as local time, and `toISOString` then turns it into UTC.
    const [clock_in, clock_out] = ['07:00', '15:30'].map(time => new Date(`${day(-1 - Math.floor(index / 20))}T${time}`).toISOString());
    const worker = { worker_name: `Worker ${index % 20}`, trade: 'Labourer' };
    return { id: index + 1, ...worker, project_id: company.largeProject, status: 'completed' as const, clock_in, clock_out, breaks: [] };
  });
  await data(api.saveTimeClock({ key: 'entries', put: punches }));

  // Newest first, from 30 days ahead to 669 days ago.
  const days = Array.from({ length: DAYS }, (_, index) => day(30 - index));
  database().pragma('foreign_keys = OFF');
  const added = inTransaction(() => {
    // Paid in full, one payment for each paid invoice. As this runs before the loop, `payments` is
    // no longer empty there and gets no generated rows.
    let rows = run(`insert into payments (project_id, invoice_id, payment_date, amount)
      select project_id, id, invoice_date, total from invoices where status = 'paid'`).changes;
    rows += run(`insert into payments (project_id, claim_id, payment_date, amount)
      select project_id, id, submitted_date, net_amount from progress_claims where status = 'paid'`).changes;
    // The position of the table serves as its seed for the samples.
    for (const [seed, table] of (Object.keys(tables) as TableName[]).entries()) {
      const isEmpty = !LEFT.test(table) && !value(`select 1 from ${table}`);
      if (isEmpty || ALSO_FILLED.includes(table)) rows += fillTable(table, seed, company, days);
    }
    return rows;
  });
  database().pragma('foreign_keys = ON');
  return added;
}
