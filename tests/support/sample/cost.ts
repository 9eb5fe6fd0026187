/*
 * Gives the school project a full cost picture: budget, costs, change orders, schedule, earned
 * value and cash flow. Some data is new, while existing cost entries, their bills and two change
 * orders are fetched and completed in place, so those must be in the project beforehand. Ids
 * returned by the budget saves feed the transfer, and the saved tasks are read back to link two of
 * them. Dates are day offsets from today, which keeps the sample current whenever it is filled.
 */
import type { BudgetLine } from '../../../src/contract/cost.ts';
import type { Saved } from '../../../src/contract/operation.ts';
import { MASTERFORMAT_DIVISIONS } from '../../../src/data/masterformat.ts';
import { monthKey } from '../../../src/rules/values/dates.ts';
import { addMoney, percentOf } from '../../../src/rules/values/money.ts';
import { data } from '../answer.ts';
import { type Sample, textTable } from '../sample.ts';

/**
 * Row order matters: the transfer below picks its lines by position, 0 for General Conditions and
 * 3 for Structural Steel. The original budgets add up to 4,250,000, the `bac` used in the earned
 * value snapshots.
 */
const budget = `
scope                     division  description                                        original_budget  percent_complete
General Conditions        1         Supervision, site office and temporary services    420000           68
Concrete Work             3         Footings and foundation walls                      510000           100
Concrete Work             3         Slabs on grade and suspended slab                  365000           90
Structural Steel          5         Frame, joists and deck                             640000           85
ACM (Aluminum Composite)  7         Composite panels, north and east elevations        585000           55
Roofing                   7         Two-ply membrane on tapered insulation             310000           60
Drywall                   9         Partitions and shaft walls                         395000           35
HVAC                      23        Rooftop units, ductwork and controls               560000           45
Electrical                26        Distribution, lighting and fire alarm              465000           45
`;

/** The school's cost entries and their bills, oldest first. */
const costs = `
scope                     description                             vendor                     amount
General Conditions        Mobilization, hoarding and site office  Tri-City Scaffolding       127840
Concrete Work             Forming and pour of footings            Caledon Forming Ltd.       212375
Concrete Work             Foundation walls, gridlines A to F      Caledon Forming Ltd.       268190
Concrete Work             Slab on grade, classroom wing           Caledon Forming Ltd.       171460
Structural Steel          Fabrication, first release              Ironwood Structural Steel  246300
Concrete Work             Suspended slab, level 2                 Caledon Forming Ltd.       157925
Structural Steel          Erection of frame and joists            Ironwood Structural Steel  221050
Structural Steel          Roof deck and miscellaneous metals      Ironwood Structural Steel  104480
General Conditions        Site services and temporary heat        Peel Fuel & Gas            138615
Roofing                   Vapour barrier and base sheet           Peel Roofing Supply        178240
ACM (Aluminum Composite)  Sub-girts and insulation, north wall    Northline Panel Supply     118370
HVAC                      Ductwork rough-in, level 1              Bayline Mechanical         236500
Electrical                Feeders and panel boards                Escarpment Electric        197860
ACM (Aluminum Composite)  Panels, north wall                      Northline Panel Supply     186925
Drywall                   Steel studs and boarding, level 1       Ottawa Valley Lumber       131090
`;

/** Days from today until the start and the end. */
const tasks = `
wbs  name                                    start  end   pct_complete  status       predecessor  type
A    Structure                               -214   -78   100           completed    -            summary
A1   Mobilization and site services          -214   -198  100           completed    -            task
A2   Footings and foundation walls           -197   -155  100           completed    A1           task
A3   Structural steel and deck               -154   -104  100           completed    A2           task
A4   Slabs on grade and suspended slab       -103   -78   100           completed    A3           task
B    Envelope                                -77    24    60            in progress  -            summary
B1   Roofing membrane and flashings          -77    -6    90            delayed      A4           task
B2   Composite panels, north and east walls  -56    24    55            in progress  A4           task
B3   Building watertight                     24     24    0             not started  B2           milestone
C1   Mechanical and electrical rough-in      -40    16    70            in progress  A4           task
C2   Partitions, boarding and taping         -5     52    15            in progress  B1           task
C3   Painting and flooring                   53     82    0             not started  C2           task
C4   Commissioning and deficiencies          83     94    0             not started  C3           task
C5   Substantial performance                 95     95    0             not started  C4           milestone
`;

export default async function fillCost({ api, day, projects }: Sample) {
  const project_id = projects.school;
  const lineIds: number[] = [];
  for (const { division, ...line } of textTable<Partial<BudgetLine> & { division: number }>(budget)) {
    // Ids are compared as numbers, so a leading zero makes no difference. A division missing from
    // the list would throw on destructuring.
    const { id: division_id, name: division_name } = MASTERFORMAT_DIVISIONS.find(({ id }) => Number(id) === division)!;
    // Only the ACM line has quantities, and 462 of 840 panels is the 55% complete shown in its
    // row. For other lines the spread adds nothing.
    const quantities = line.scope?.startsWith('ACM') && { qty_unit: 'panels', total_qty: 840, completed_qty: 462 };
    // Saves run one after another, so `lineIds` keeps the order of the table.
    lineIds.push((await data(api.saveBudget({ ...line, ...quantities, project_id, division_id, division_name }))).id);
  }
  const reason = 'Steel came in over the estimate, funded from general conditions';
  await data(
    api.saveBudgetTransfer({
      project_id,
      from_line_id: lineIds[0],
      to_line_id: lineIds[3],
      amount: 18_000,
      reason,
      transfer_date: day(-120),
    }),
  );

  // Entries that already have a description are left alone. The rest are turned around to start
  // with the oldest, as the table does, which relies on the API listing the newest first.
  const entries = (await data(api.getCostEntries(project_id))).filter(entry => !entry.description).reverse();
  // Read once before the loop, which gives the bills new invoice numbers. The search below
  // compares the old number of the entry with the old numbers in this list.
  const bills = await data(api.getInvoices(project_id));
  const described = textTable<{ scope: string; description: string; vendor: string; amount: number }>(costs);
  for (const [index, { id, category, invoice_number: billed }] of entries.entries()) {
    // With more than 15 entries the table starts over: index 15 uses the first row again, though
    // under a different invoice number.
    const { vendor, ...cost } = described[index % described.length]!;
    const tax_amount = percentOf(cost.amount, 13);
    // The number is made of two letters of the vendor and a rising count, so index 0 gives TR-4100
    // and index 1 CA-4137. Bill and cost entry share it, which keeps them matched after both are
    // rewritten.
    const shared = { ...cost, tax_amount, invoice_number: `${vendor.slice(0, 2).toUpperCase()}-${4100 + index * 37}` };
    const bill = bills.find(({ invoice_number }) => invoice_number === billed)!;
    // Passing the id of the bill found updates that bill. For the first row, 127,840 plus 13% tax
    // of 16,619.20 makes a total of 144,459.20.
    await data(api.saveInvoice({ ...shared, id: bill.id, project_id, vendor_name: vendor, total: addMoney(cost.amount, tax_amount) }));
    // Subcontract entries are moved to `direct`; other categories stay as they are.
    await data(api.updateCostEntry(id, { ...shared, vendor, category: category === 'subcontract' ? 'direct' : category }));
  }

  // Picks the first two change orders without a scope, in the order the API lists them. With fewer
  // than two, the saves below would throw.
  const [sprinklers, doors] = (await data(api.getChangeOrders(project_id))).filter(changeOrder => !changeOrder.scope);
  const reasoning = {
    category: 'Design Error',
    source: 'Architect, SI-07',
    identified_date: day(-24),
    reasoning: 'The lowered ceiling clashed with the branch lines.',
  };
  await data(api.saveChangeOrder({ ...reasoning, id: sprinklers!.id, scope: 'HVAC', submitted_date: day(-15) }));
  await data(api.saveChangeOrder({ id: doors!.id, scope: 'Electrical', submitted_date: day(-4) }));
  // The value is positive; it is the type that marks it as a deduction.
  const credit = {
    co_number: 'CO-003',
    type: 'Deduction',
    co_value: 6800,
    description: 'Skylight over the stair deleted',
    category: 'Owner Directed',
  };
  await data(api.saveChangeOrder({ ...credit, project_id, scope: 'Roofing', status: 'Rejected', submitted_date: day(-60) }));

  // `start`, `end` and `type` exist only in the table and are turned into dates and flags instead
  // of being saved.
  for (const { start, end, type, predecessor, ...task } of textTable<
    Saved<'schedule_tasks'> & { start: number; end: number; type: string }
  >(tasks)) {
    const flags = { milestone: Number(type === 'milestone'), summary: Number(type === 'summary') };
    // Both end days count: A1 runs from -214 to -198 and lasts 17 days, and a milestone that
    // starts and ends on the same day lasts 1.
    const dates = { start_date: day(start), end_date: day(end), duration: end - start + 1 };
    // A lone "-" in the table means no predecessor and is saved as an empty string.
    await data(api.saveScheduleTask({ ...task, ...flags, ...dates, project_id, predecessor: predecessor?.replace('-', '') }));
  }

  // The ids of the tasks were not kept while saving, so they are looked up by `wbs`. C3 already
  // names C2 as its predecessor in its row; this adds C1 as a separate dependency.
  const saved = await data(api.getScheduleTasks(project_id));
  const [task_id, predecessor_id] = ['C3', 'C1'].map(wbs => saved.find(task => task.wbs === wbs)!.id);
  await data(api.saveDependency({ task_id, predecessor_id }));

  // Each entry holds the days from today, the earned value and the cost index.
  const history = [
    [-180, 310_000, 0.98],
    [-150, 720_000, 1.01],
    [-120, 1_190_000, 1.02],
    [-90, 1_630_000, 1.01],
    [-60, 2_040_000, 1.03],
    [-30, 2_410_000, 1.04],
  ] as const;
  for (const [index, [age, ev, cpi]] of history.entries()) {
    // The schedule index slides from 1.04 to 0.94 over the six snapshots. Planned value and actual
    // cost are worked back from the earned value, so the stored ratios agree: 2,410,000 at 0.94
    // gives a `pv` of about 2,563,830.
    const spi = 1.04 - index * 0.02;
    await data(api.saveEvmSnapshot({ project_id, snapshot_date: day(age), bac: 4_250_000, pv: ev / spi, ev, ac: ev / cpi, cpi, spi }));
  }
  // Index 6 is today's month; the earlier ones lie behind it in steps of 31 days and index 7 lies
  // ahead.
  for (const [index, net] of [180_000, 310_000, 420_000, 460_000, 480_000, 470_000, 450_000, 430_000].entries()) {
    const period = monthKey(day(31 * (index - 6)));
    await data(api.saveCashflow({ project_id, period, net, type: 'forecast' }));
    // Actuals exist only for the six periods before today's. They differ from the forecast by a
    // fixed pattern between -21,000 and +15,000, so repeated runs give the same figures: index 0
    // yields 159,000 and index 2 yields 435,000.
    if (index < 6) await data(api.saveCashflow({ project_id, period, net: net + ((index * 37) % 5) * 9000 - 21_000, type: 'actual' }));
  }
}
