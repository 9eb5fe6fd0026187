import Database from 'better-sqlite3';
import { beforeEach, expect, test, vi } from 'vitest';
import { prepareSchema } from '../../src/schema/prepare.ts';
import { calculationMode } from '../../src/schema/repairs/calculation-modes.ts';

const prepared = new Database(':memory:');
prepareSchema(prepared);
const file = prepared.serialize();

/** A database on which no repair has run yet, with these rows. */
function older(rows: string) {
  const database = new Database(file);
  database.exec(`delete from schema_migrations; delete from roles; delete from tax_configs; pragma user_version = 0; ${rows}`);
  return database;
}

beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockClear().mockReturnValue();
});

const cases: { what: string; stored: string; read: string; repaired: unknown[][] }[] = [
  {
    what: 'a tender becomes one bid with its client and value',
    stored: `insert into projects (id, name, status, client, client_name, contract_value) values
        (1, 'Mill', ' Tender ', 'Weaver', null, 1200000), (2, 'Quay', 'tender', 'Old', 'Harbour', 5), (3, 'Barn', 'Active', 'Smith', null, 7);
      insert into bid_tracker (project_name, project_id) values ('Quay, phase 1', 2)`,
    read: 'select p.id, p.status, b.project_name, b.client, b.estimated_value from projects p left join bid_tracker b on b.project_id = p.id',
    repaired: [
      [1, 'planning', 'Mill', 'Weaver', 1_200_000],
      [2, 'planning', 'Quay, phase 1', null, 0],
      [3, 'Active', null, null, null],
    ],
  },
  {
    what: 'each loan draw finds the journal entry that was posted for it',
    stored: `insert into financing_sources (id, project_id, source_name) values (1, 1, 'Loan'), (2, 1, 'Loan B'), (3, 1, 'Renamed');
      insert into loan_draws (id, project_id, financing_source_id, draw_number, draw_date, amount, status) values
        (1, 1, 1, 1, '2025-03-01', 100, 'Funded'), (2, 1, 2, 1, '2025-03-01', 100, 'approved'), (3, 1, 1, 2, '2025-03-02', 25, 'funded'),
        (4, 1, 1, 3, '2025-03-03', 70, 'funded'), (5, 1, 3, 9, '2025-03-04', 40, 'funded'), (6, 1, 1, 4, '2025-03-05', 9, 'funded'),
        (7, 1, 1, 1, '2025-03-01', 100, 'rejected'), (8, 2, 1, 1, '2025-03-01', 100, 'funded'),
        (9, 1, 1, 5, '2025-03-06', 60, 'submitted');
      insert into journal_entries (id, project_id, reference, entry_date, amount, description, debit_account, credit_account) values
        (11, 1, 'DRAW-1', '2025-03-01', 100, 'Loan Draw #1 — Loan B: Framing', '', ''),
        (12, 1, 'DRAW-1', '2025-03-01', 100, 'Loan Draw #1 — Loan', '', ''),
        (13, 1, 'DRAW-3', '2025-03-02', 25, 'Loan Draw #— — Loan', '', ''),
        (14, 1, 'DRAW-3', '2025-03-03', 75, 'Loan Draw #3 — Loan', '', ''),
        (15, 1, 'DRAW-9', '2025-03-04', 40, 'Loan Draw #9 — Mortgage', '', ''),
        (16, 1, 'DRAW-5', '2025-03-06', 60, 'Loan Draw #5 — Loan', '', '')`,
    read: 'select id, journal_entry_id from loan_draws',
    repaired: [
      [1, 12],
      [2, 11],
      [3, 13],
      [4, 14],
      [5, 15],
      [6, null],
      [7, null],
      [8, null],
      [9, 16],
    ],
  },
  {
    what: 'only the sample bids are marked as samples',
    stored: `insert into bid_tracker (project_name, client) values
      ('Maple Grove School — Roofing Replacement', 'Sample School Board'), ('Maple Grove School — Roofing Replacement', 'Peel Schools')`,
    read: 'select client, is_demo from bid_tracker',
    repaired: [
      ['Sample School Board', 1],
      ['Peel Schools', 0],
    ],
  },
  {
    what: 'direct costs count as actual, others wait for approval',
    stored: `insert into cost_entries (category, status) values
      (null, null), ('Material', 'Draft'), ('Overhead', 'pending'), ('committed', 'pending'), ('labour', 'rejected')`,
    read: 'select category, status from cost_entries',
    repaired: [
      [null, 'approved'],
      ['Material', 'approved'],
      ['Overhead', 'pending'],
      ['committed', 'pending'],
      ['labour', 'rejected'],
    ],
  },
  {
    what: 'copies of a proposal go; what was sent or stands alone stays',
    stored: `insert into proposals (id, name, proposal_no, estimate_id, status, sent_at) values
      (1, 'copy', 'P-7', 4, 'Draft', null), (2, 'sent', 'P-7', 4, 'Draft', '2026-05-02'), (3, 'accepted', 'P-7', 4, 'Accepted', null),
      (4, 'last', 'P-7', 4, 'Draft', null), (5, 'other estimate', 'P-7', 5, 'Draft', null), (6, 'of a bid', 'P-7', null, 'Draft', null),
      (7, 'of another bid', 'P-7', null, 'Draft', null), (8, 'no number', null, 4, 'Draft', null), (9, 'no number either', '', 4, 'Draft', null)`,
    read: 'select id from proposals order by id',
    repaired: [[2], [3], [4], [5], [6], [7], [8], [9]],
  },
  {
    what: 'documents for the handover package are complete, others keep their status',
    stored: `insert into documents (type, status) values ('As-Built', 'For Construction'), ('Manual', 'Draft'), ('Drawings', 'For Construction')`,
    read: 'select type, status from documents',
    repaired: [
      ['As-Built', 'Complete'],
      ['Manual', 'Draft'],
      ['Drawings', 'For Construction'],
    ],
  },
  {
    what: 'a claim that was set back from paid is owed again',
    stored: `insert into progress_claims (status, paid_date) values ('Submitted', '2026-09-28'), ('paid', '2026-09-28')`,
    read: 'select status, paid_date from progress_claims',
    repaired: [
      ['Submitted', null],
      ['paid', '2026-09-28'],
    ],
  },
  {
    what: 'percentages stored as fractions become whole numbers, but for bonds',
    stored: `insert into projects (id, name) values (1, 'Mill');
      insert into estimates (project_id, name, overhead_pct, profit_pct, contingency_pct, bond_pct) values (1, 'A', 0.12, 10, 0, 0.5);
      insert into change_orders (overhead_pct, profit_pct, bond_pct) values (0.15, 1, 0.5);
      insert into app_settings (key, value) values ('overhead_pct', '0.105'), ('profit_pct', 'n/a'), ('bond_pct', '0.5')`,
    read: `select overhead_pct, profit_pct, contingency_pct, bond_pct from estimates
      union all select overhead_pct, profit_pct, null, bond_pct from change_orders
      union all select key, value, null, null from app_settings`,
    repaired: [
      [12, 10, 0, 0.5],
      [15, 1, null, 0.5],
      ['overhead_pct', '10.5', null, null],
      ['profit_pct', 'n/a', null, null],
      ['bond_pct', '0.5', null, null],
    ],
  },
  {
    what: 'tax rates follow the law and one code stands for Prince Edward Island',
    stored: `insert into tax_configs (province, hst_rate) values ('NS', 0.15), ('PEI', 0.14), ('PE', 0.15);
      insert into tax_configs (province, gst_rate, notes) values ('YT', 0.06, 'ours');
      insert into projects (name, province) values ('Pier', 'PEI')`,
    read: 'select province, hst_rate, gst_rate from tax_configs union all select province, null, null from projects',
    repaired: [
      ['NS', 0.14, 0],
      ['PE', 0.15, 0],
      ['YT', 0, 0.06],
      ['NT', 0, 0.05],
      ['NU', 0, 0.05],
      ['PE', null, null],
    ],
  },
  {
    what: 'a bid keeps its latest comparison and can be saved again',
    stored: `drop index uniq_bid_comparisons_bid;
      insert into bid_comparisons (id, bid_tracker_id, data_json, updated_at) values
        (1, null, 'company', '2026-01-01'), (2, 7, 'late', '2026-03-01'), (3, 7, 'early', '2026-02-01'), (4, 8, 'only', null);
      create unique index uniq_bid_comparisons_bid on bid_comparisons (bid_tracker_id) where bid_tracker_id > 8`,
    read: `insert into bid_comparisons (bid_tracker_id, data_json) values (7, 'new')
      on conflict (bid_tracker_id) do update set data_json = excluded.data_json returning id, data_json`,
    repaired: [[2, 'new']],
  },
  {
    what: 'rates without a scope of their own are sorted',
    stored: `insert into component_library (category, name, scope) values
      ('cladding', 'Metal Panel 24ga', 'Cladding'), ('Cladding', 'Metal Panel 24ga', 'Panels'), ('Concrete', 'Concrete Stair nosing', ''),
      ('Drywall', 'Drywall Tape', 'Drywall'), ('Drywall', 'drywall 5/8 in.', null), ('Electrical', 'Switchgear 1200 A', null),
      ('HVAC', 'Duct Insulation 2 in.', null), ('Earthworks', 'topsoil strip', 'earthworks')`,
    read: 'select scope from component_library',
    repaired: [['Metal Siding'], ['Panels'], ['Precast'], ['Finishing'], ['Board'], ['Distribution'], ['Insulation'], ['earthworks']],
  },
  {
    what: 'the path of a logo becomes its picture',
    stored: `insert into app_settings (key, value) values ('logo_path', 'assets/icon.png')`,
    read: 'select substr(value, 1, 22) from app_settings',
    repaired: [['data:image/png;base64,']],
  },
  {
    what: 'no other file becomes the logo',
    stored: `insert into app_settings (key, value) values ('logo_path', 'package.json')`,
    read: 'select value from app_settings',
    repaired: [['package.json']],
  },
  {
    what: 'a role of the company keeps its permissions',
    stored: `insert into roles (name, display_name, permissions) values ('pm', 'Ours', '["schedule"]')`,
    read: `select name, permissions from roles where name in ('admin', 'pm', 'viewer')`,
    repaired: [
      ['admin', '["*"]'],
      ['pm', '["schedule"]'],
      ['viewer', '["viewer:*"]'],
    ],
  },
];
for (const { what, stored, read, repaired } of cases) {
  test(what, () => {
    const database = older(stored);
    prepareSchema(database);
    expect(database.prepare(read).raw().all()).toEqual(repaired);
    expect(console.error).not.toHaveBeenCalled();
  });
}

test('walls: trades, families, studs and headings', () => {
  const database = older(`
    insert into projects (id, name) values (1, 'Mill');
    insert into estimates (id, project_id, name) values (1, 1, 'A');
    insert into estimate_trades (id, estimate_id, name, is_drywall) values
      (1, 1, 'Interior Framing', 1), (2, 1, 'Roofing', 1), (3, 1, 'Masonry', 0), (4, 1, 'My new trade', 1);
    insert into estimate_assemblies (id, estimate_id, trade_id, name, base_assembly_id) values
      (1, 1, 1, 'root', null), (2, 1, 1, 'copy', 1), (3, 1, 1, 'copy of 4', 4), (4, 1, 2, 'copy of 2', 2), (5, 1, 1, 'circle', 6), (6, 1, 1, 'circle', 5);
    insert into estimate_components (id, estimate_id, assembly_id, name, unit, subcategory, stud_spacing_in) values
      (1, 1, 1, 'Metal Stud (92mm @ 16" o.c.)', 'lf', 'Framing', 16), (2, 1, 4, 'Flashing', 'LF', 'Perimeter', null)`);
  prepareSchema(database);
  expect(database.prepare('select is_drywall from estimate_trades').pluck().all()).toEqual([1, null, 0, null]);
  expect(database.prepare('select base_assembly_id from estimate_assemblies').pluck().all()).toEqual([null, 1, 1, 1, 6, 5]);
  const components = database.prepare('select name, subcategory, calc_mode, stud_spacing_in from estimate_components').raw();
  expect(components.all()).toEqual([
    ['Metal Stud (92mm)', '', 'stud_lf', null],
    ['Flashing', 'Perimeter', 'length', null],
  ]);

  // What the user chooses later is no legacy.
  database.exec(
    'update estimate_components set stud_spacing_in = 12 where id = 1; update estimate_components set calc_mode = null where id = 2',
  );
  prepareSchema(database);
  expect(components.all()).toEqual([
    ['Metal Stud (92mm)', '', 'stud_lf', 12],
    ['Flashing', 'Perimeter', null, null],
  ]);
});

test.each([
  ['drywall tape', 'sf', ['area', 2]],
  ['paint interior only', 'sqft', ['area', 1]],
  ['insulation both sides', 'sqft', ['area', 1]],
  ['metal stud 3-5/8', 'lf', ['stud_lf', 1]],
  ['metal studs', 'lf', ['length', 1]],
  ['top track', 'lnft', ['length', 2]],
  ['acoustic sealant', 'lf', ['length', 2]],
  ['metal stud', 'pc', ['stud_pc', 1]],
  ["track 10'", 'pc', ['length_div', 10]],
  ['anchor', 'ea', undefined],
  ['foreman', 'hr', undefined],
])('%s by the %s', (name, unit, mode) => {
  expect(calculationMode(name, unit)).toEqual(mode);
});

test('a failing repair is rolled back, does not block startup and is retried', () => {
  const database = older(`
    insert into tax_configs (province, hst_rate) values ('NS', 0.15);
    create trigger broken before update on projects begin select raise(abort, 'out of order'); end;
    insert into projects (name, province) values ('Pier', 'PEI')`);
  const state = `select (select hst_rate from tax_configs where province = 'NS'), (select province from projects),
    (select count(*) from schema_migrations)`;
  prepareSchema(database);
  expect(console.error).toHaveBeenCalledWith('Migration "2026-05-20-reference-data-refresh" failed: out of order');
  expect(database.prepare(state).raw().get()).toEqual([0.15, 'PEI', 24]);

  database.exec('drop trigger broken');
  prepareSchema(database);
  expect(database.prepare(state).raw().get()).toEqual([0.14, 'PE', 25]);
});

test('a cost that somebody leaves pending is not approved by the next start', () => {
  const database = older('');
  prepareSchema(database);
  database.exec(`insert into cost_entries (category, status) values ('material', 'pending'), ('material', null)`);
  prepareSchema(database);
  expect(database.prepare('select status from cost_entries order by id').pluck().all()).toEqual(['pending', 'approved']);
});

test('rows of a missing project are reported and kept', () => {
  const database = older(`insert into cost_entries (project_id) values (7), (7), (null); insert into invoices (project_id) values (7)`);
  prepareSchema(database);
  expect(console.warn).toHaveBeenCalledWith(
    '[orphan-report] projects=0; rows referencing missing projects (kept, not deleted): cost_entries=2, invoices=1',
  );
  expect(database.prepare('select count(*) from cost_entries').pluck().get()).toBe(3);
});
