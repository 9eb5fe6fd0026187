import type { Id } from '../../src/contract/operation.ts';
import { addDaysIso, toIsoDate } from '../../src/rules/values/dates.ts';
import type { TableName } from '../../src/schema/tables.ts';
import { database, inTransaction } from '../../src/service/core/database.ts';
import { rowInserter } from '../../src/service/estimating/row-inserter.ts';

const PROJECTS = 200;
const LARGE = { lines: 500, entries: 20_000, bills: 5_000, changeOrders: 300, claims: 60, orders: 400, tasks: 500, rfis: 400 };
const ORDINARY = { lines: 40, entries: 4_000, bills: 600, changeOrders: 15, claims: 12, orders: 60, tasks: 100, rfis: 70 };
const BIDS = 2_000;
const SCOPES = 50;
const DAYS = 700;

const cycle = <Item>(items: readonly Item[], index: number): Item => items[index % items.length]!;

/**
 * Fills the open company for benchmarks: 200 projects and a million rows over the last two years. The first project is
 * the large one, with 20,000 cost entries; the others have 4,000 each.
 */
export function fillLargeCompany(): { largeProject: Id; projects: Id[]; rows: number } {
  const days = Array.from({ length: DAYS }, (_, index) => addDaysIso(toIsoDate(new Date()), index - DAYS)!);
  const day = (index: number) => cycle(days, index * 13);
  let rows = 0;

  function add(table: TableName, count: number, fields: (index: number) => object, links: object = {}): Id[] {
    const insert = rowInserter(table);
    rows += count;
    return Array.from({ length: count }, (_, index) => insert(fields(index), links));
  }

  function fillProject(project_id: Id, size: typeof LARGE): void {
    const own = (table: TableName, count: number, fields: (index: number) => object) => add(table, count, fields, { project_id });
    const line = (index: number) => {
      const number = index % size.lines;
      return { scope: `Scope ${number % SCOPES}`, division_id: String(Math.floor(number / SCOPES) + 1).padStart(2, '0') };
    };
    const vendor = (index: number) => `Vendor ${index % 300}`;
    own('masterformat_budget', size.lines, index => ({ ...line(index), original_budget: 8e6 / size.lines, percent_complete: index % 101 }));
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
    for (const project of projects) fillProject(project, project === projects[0] ? LARGE : ORDINARY);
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
