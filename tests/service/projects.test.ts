/*
 * Tests the life of a project through the service: creation, correction, rating, copying, deletion
 * and search, with what each does to dependent rows and to the project's folder on disk. Every
 * test starts a service of its own, so ids begin anew and counts can be exact. Calls go through
 * the service, while insertRow and run set up states directly in the database, past the checks of
 * the service. The results are then read from the answer, from SQL or from the file system.
 */
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { belongingTables, belongs, referencesOf } from '../../src/schema/belonging.ts';
import { type TableName, tables } from '../../src/schema/tables.ts';
import { CHAIN_START, type ChainedFields, chainHash } from '../../src/service/audit/chain.ts';
import { database, rows, run, value } from '../../src/service/core/database.ts';
import { insertRow } from '../../src/service/core/writer.ts';
import { data } from '../support/answer.ts';
import { startService, type TestService } from '../support/service.ts';

let service: TestService;
beforeEach(async () => {
  service = await startService();
});
afterEach(() => {
  vi.useRealTimers();
  service.close();
});

/**
 * Unwraps the answer, so a refused creation throws here. Tests that expect a refusal call the
 * service without data.
 */
const create = (fields: object) => data(service.api.createProject(fields));

describe('project records', () => {
  it('takes a double click for one project and a later entry for another', async () => {
    // Just the date is faked, so the distance between two entries is exact while timers keep
    // running.
    vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-02T10:00:00Z') });
    const first = await create({ name: 'Tower A', client: 'ACME', code: 'PROJ-2026-MAR-004', not_a_column: 1 });
    expect(first).toMatchObject({ project_code: 'PROJ-2026-MAR-004', client: 'ACME', client_name: 'ACME', status: 'Active' });
    // After 3 seconds the same name and client give the first project back, whatever the capitals
    // and outer spaces of the client. After 11 seconds the same entry is a new project.
    vi.setSystemTime(new Date('2026-03-02T10:00:03Z'));
    expect((await create({ name: 'Tower A', client: ' acme ' })).id).toBe(first.id);
    vi.setSystemTime(new Date('2026-03-02T10:00:11Z'));
    expect((await create({ name: 'Tower A', client: 'ACME' })).id).not.toBe(first.id);
  });

  it('keeps the client in both columns that documents read', async () => {
    const { id } = await create({ name: 'Tower', client: 'Old owner' });
    expect(await data(service.api.updateProject(id, { client: 'New owner' }))).toMatchObject({
      client: 'New owner',
      client_name: 'New owner',
    });
    // An id without a row has to be reported; an update that matches nothing is no error in SQL
    // and would otherwise look like a success.
    expect(await service.api.updateProject(999, { name: 'x' })).toEqual({
      success: false,
      error: 'Project id=999 not found — UPDATE matched 0 rows',
    });
  });

  it('moves the baseline with a corrected contract value, until the contract is signed', async () => {
    const { id } = await create({ name: 'Tower', contract_value: 520_000 });
    const baselineAfter = async (contract_value: number, given = {}) =>
      (await data(service.api.updateProject(id, { contract_value, ...given }))).contract_baseline_amount;
    // Without a baseline there is nothing to move: the correction from 520,000 to 510,000 leaves
    // it null.
    expect(await baselineAfter(510_000)).toBeNull();
    run('update projects set contract_baseline_amount = 500000');
    // The baseline moves by the difference: 489,999.9 is 20,000.1 less than 510,000, and 500,000
    // less 20,000.1 is 479,999.9. The comparison is exact, so a remainder of floating-point
    // arithmetic would fail.
    expect(await baselineAfter(489_999.9)).toBe(479_999.9);
    // A baseline given in the same update wins. The rise of 10,000.1 would otherwise bring it to
    // 490,000.
    expect(await baselineAfter(500_000, { contract_baseline_amount: 479_999.9 })).toBe(479_999.9);
    run("update projects set contract_signed_date = '2026-04-01'");
    // Once the contract has a signing date, a new value leaves the baseline alone.
    expect(await baselineAfter(600_000)).toBe(479_999.9);
  });

  it('moves tracked holdback with the certificate that it waits for', async () => {
    const { id } = await create({ name: 'Tower', province: 'ON', substantial_performance_date: '2027-12-31' });
    // Of these rows the first has the project's date and is still open, the second has a date of
    // its own, and the third has the project's date but is marked released next. So just the first
    // may follow the project. The "end of" texts show whether an expiry was computed again.
    const [, , released] = ['2027-12-31', '2027-06-30', '2027-12-31'].map(date =>
      insertRow('lien_holdback_releases', { project_id: id, substantial_performance_date: date, lien_expiry_date: `end of ${date}` }),
    );
    run("update lien_holdback_releases set status = 'released' where id = ?", released!.id);
    const endsAfter = async (changes: object) => {
      await data(service.api.updateProject(id, changes));
      return rows('select lien_expiry_date as ends from lien_holdback_releases order by id').map(row => row.ends);
    };
    const kept = ['end of 2027-06-30', 'end of 2027-12-31'];
    // A new name alone computes nothing, so even the placeholder text survives.
    expect(await endsAfter({ name: 'Spire' })).toEqual(['end of 2027-12-31', ...kept]);
    // Ontario gives 60 days: 31 January 2028 leads to 31 March, as that February has 29 days.
    // British Columbia gives 55, hence 26 March on the next line, though the date itself did not
    // change.
    expect(await endsAfter({ substantial_performance_date: '2028-01-31' })).toEqual(['2028-03-31', ...kept]);
    expect(await endsAfter({ province: 'BC' })).toEqual(['2028-03-26', ...kept]);
    // Clearing the date clears the expiry but must not cut the row off from the project: the next
    // date fills it again, with 55 days from 1 February to 27 March.
    expect(await endsAfter({ substantial_performance_date: null })).toEqual([null, ...kept]);
    expect(await endsAfter({ substantial_performance_date: '2028-02-01' })).toEqual(['2028-03-27', ...kept]);
  });

  it('imports a batch as a whole or not at all', async () => {
    expect(await data(service.api.importProjectsBatch([{ name: 'One' }, { name: ' ' }, { name: 'Two' }]))).toEqual({
      inserted: 2,
      skipped: 1,
    });
    // The trigger lets "Three" in and fails at "Four". The count of 2 afterwards shows that
    // "Three" was taken back with it.
    run("create trigger full before insert on projects when new.name = 'Four' begin select raise(abort, 'disk full'); end");
    expect(await service.api.importProjectsBatch([{ name: 'Three' }, { name: 'Four' }])).toEqual({ success: false, error: 'disk full' });
    expect(await data(service.api.getProjectsCount())).toBe(2);
    // A limit of 0 gives one row and a negative offset starts at the first, so odd paging values
    // neither empty the list nor fail.
    expect(await data(service.api.getProjects({ limit: 0, offset: -3 }))).toHaveLength(1);
  });

  it('corrects a project in its estimates too, but for what was typed there', async () => {
    const { id } = await create({ name: 'Tower', client: 'Queensway Dental', location: 'Ajax' });
    // Its name begins with "Tower" as well, but that is no proof of a copied value: this row must
    // come through unchanged.
    const typed = { name: 'Tower bid', project_name: 'The Tower on Bay', client_name: 'Ellis General', location: '1 Bay St' };
    const taken = { project_name: 'Tower', client_name: 'Queensway Dental', location: 'Ajax' };
    for (const estimate of [{ name: 'Tower — Estimate (copy)', ...taken }, typed]) insertRow('estimates', { project_id: id, ...estimate });
    // The client is empty between the two steps. The estimate must still be known as one that took
    // its client from the project, or it would keep the old or the empty name.
    const corrected = { name: 'Spire', client: 'Chen Dentistry', client_name: 'Chen Dentistry', location: 'Whitby' };
    // In two steps, as a user does who first empties the field.
    for (const changes of [{ client: '', client_name: '' }, corrected]) await data(service.api.updateProject(id, changes));
    expect(rows('select name, project_name, client_name, location from estimates order by id')).toEqual([
      { name: 'Spire — Estimate (copy)', project_name: 'Spire', client_name: 'Chen Dentistry', location: 'Whitby' },
      typed,
    ]);
  });

  it('moves the folder of a renamed project, and every path that leads into it', async () => {
    const root = join(service.userData, 'Documents', 'Harbrook');
    const { id } = await create({ name: 'Tower' });
    // The inner folder has the project's name too. Just the part of the path that is the project's
    // own folder may change, not every "Tower" in it.
    const file = join(root, 'Tower', 'Tower', 'plan.pdf');
    mkdirSync(join(root, 'Tower', 'Tower'), { recursive: true });
    writeFileSync(file, 'plan');
    insertRow('documents', { project_id: id, title: 'Plan', file_path: file });
    insertRow('permits', { project_id: id, file_path: file });
    insertRow('documents', { project_id: id, title: 'Elsewhere', file_path: '/mnt/Tower/plan.pdf' });

    // The slash cannot stand in a folder name and becomes an underscore on disk, while the project
    // keeps it in its name.
    await data(service.api.updateProject(id, { name: 'Tower A/B' }));
    const moved = join(root, 'Tower A_B', 'Tower', 'plan.pdf');
    expect(existsSync(moved)).toBe(true);
    // The document outside the project's folder keeps its path although a folder named Tower
    // occurs in it. Paths in permits move like those in documents.
    expect(rows('select file_path from documents union all select file_path from permits')).toEqual([
      { file_path: moved },
      { file_path: '/mnt/Tower/plan.pdf' },
      { file_path: moved },
    ]);

    // A folder of another project stands in the way: the name changes, the files stay.
    mkdirSync(join(root, 'Taken'));
    expect(await data(service.api.updateProject(id, { name: 'Taken' }))).toMatchObject({ name: 'Taken' });
    expect(value('select file_path from permits')).toBe(moved);
  });

  it('leaves the paths of files on other computers as they are when it moves the folder', async () => {
    const root = join(service.userData, 'Documents', 'Harbrook');
    const { id } = await create({ name: 'Tower' });
    const [his, hers] = ['his.pdf', 'hers.pdf'].map(name => join(root, 'Tower', name));
    mkdirSync(join(root, 'Tower'), { recursive: true });
    // Of the two recorded files just this one exists here; the other stands for a file on someone
    // else's computer.
    writeFileSync(his!, '');
    for (const file_path of [his, hers]) insertRow('documents', { project_id: id, title: 'x', file_path });
    const paths = () => rows<{ path: string }>('select file_path as path from documents order by id').map(({ path }) => path);

    await data(service.api.updateProject(id, { name: 'Mill' }));
    // The path without a file here stays as recorded, since moving the local folder did not move
    // that file.
    expect(paths()).toEqual([join(root, 'Mill', 'his.pdf'), hers]);
    // The old name would now give a file of his the path of one of hers.
    writeFileSync(join(root, 'Mill', 'hers.pdf'), '');
    insertRow('documents', { project_id: id, title: 'x', file_path: join(root, 'Mill', 'hers.pdf') });
    await data(service.api.updateProject(id, { name: 'Tower' }));
    // The folder is not moved at all then: his file keeps its path under Mill too, so no two rows
    // end up with one path.
    expect(paths()).toEqual([join(root, 'Mill', 'his.pdf'), hers, join(root, 'Mill', 'hers.pdf')]);
  });

  it('moves the folder back when the new name cannot be stored', async () => {
    const file = join(service.userData, 'Documents', 'Harbrook', 'Mill', 'plan.pdf');
    const { id } = await create({ name: 'Mill' });
    mkdirSync(join(file, '..'), { recursive: true });
    writeFileSync(file, 'plan');
    // Fails with the commit, as a full disk does.
    database().exec(`
      create table late (project_id references projects deferrable initially deferred);
      create trigger full after update on projects when new.name = 'Old Mill' begin insert into late values (-1); end;
    `);
    // No project has the id -1, but a deferred key is checked at the commit, so every statement of
    // the update passes first. A folder moved by then has to go back, or the file would lie under
    // "Old Mill" while the project is still called "Mill".
    expect(await service.api.updateProject(id, { name: 'Old Mill' })).toMatchObject({ success: false });
    expect(existsSync(file)).toBe(true);
  });

  it('leaves the folder that two projects of one name share when one of them is renamed', async () => {
    const file = join(service.userData, 'Documents', 'Harbrook', 'Twin', 'plan.pdf');
    // Inserted directly, because createProject could take the second for a double click and answer
    // with the first.
    const [renamed, other] = [insertRow('projects', { name: 'Twin' }).id, insertRow('projects', { name: 'Twin' }).id];
    mkdirSync(join(file, '..'), { recursive: true });
    writeFileSync(file, 'plan');
    const { id } = insertRow('documents', { project_id: other, title: 'Plan', file_path: file });

    await data(service.api.updateProject(renamed, { name: 'Twin East' }));
    expect(existsSync(file)).toBe(true);
    // The document belongs to the project that keeps the name, so neither its file nor its path
    // may follow the other one.
    expect(value('select file_path from documents where id = ?', id)).toBe(file);
  });

  it('keeps the documents of projects whose names differ in capitals only, which Windows puts in one folder', async () => {
    const root = join(service.userData, 'Documents', 'Harbrook');
    const plan = join(service.userData, 'plan.pdf');
    writeFileSync(plan, 'plan');
    const [street, other] = ['Maple Street', 'maple street'].map(name => insertRow('projects', { name }).id) as [number, number];
    for (const project_id of [street, other]) {
      // The path comes from the service's own copy, so the row points to wherever this platform
      // really put the file.
      insertRow('documents', { project_id, title: 'Plan', file_path: await data(service.api.copyToProject(plan, project_id, 'Drawings')) });
    }
    await data(service.api.updateProject(street, { name: 'Mill' }));
    // The first step changes capitals only, which on Windows names the same folder as before; the
    // second is a real change.
    for (const name of ['Maple street', 'Oak']) await data(service.api.updateProject(other, { name }));
    const paths = rows<{ path: string }>('select file_path as path from documents').map(({ path }) => path);
    expect(paths.filter(path => !existsSync(path))).toEqual([]);
    // Where capitals do not matter, both projects share one folder. It stays when the first is
    // renamed and becomes Oak with the second, with the documents of both. Elsewhere each project
    // has a folder that follows its own name.
    expect(readdirSync(root).sort()).toEqual(process.platform === 'win32' ? ['Oak'] : ['Mill', 'Oak']);
  });

  it('counts project codes within the month and estimates within the year', async () => {
    // Built from local parts, so the month is June in any time zone.
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 5, 15) });
    expect(await data(service.api.getNextProjectCode())).toEqual({ code: 'PROJ-2026-JUN-001' });
    for (const project_code of ['PROJ-2026-JUN-002', 'PROJ-2026-JUN-010-B', 'proj-2026-jun-050', 'PROJ-2026-MAY-077', 'PROJ-2026-099']) {
      insertRow('projects', { name: project_code, project_code });
    }
    // 010-B counts as 10 and is the highest of this month, so 011 follows. The code in small
    // letters, the one from May and the one without a month do not count.
    expect(await data(service.api.getNextProjectCode())).toEqual({ code: 'PROJ-2026-JUN-011' });
    insertRow('estimates', { project_id: 1, name: 'E', estimate_number: 'EST-2026-999' });
    // Three digits are the least, not the limit: 999 is followed by 1000.
    expect(await data(service.api.getNextEstimateNumber())).toEqual({ number: 'EST-2026-1000' });
  });
});

describe('templates and health', () => {
  it('keeps a rate of 0 in a template', async () => {
    // A rate of 0 is a real value and must not give way to a default, as it would with a test for
    // truth. The empty labour type does get its default.
    const { id } = await create({ name: 'Tower A', tax_rate: 0, holdback_rate: 0, labour_type: '' });
    insertRow('masterformat_budget', { project_id: id, scope: 'Drywall', division_id: '09', original_budget: 5 });
    insertRow('schedule_tasks', { project_id: id, name: 'Phase', wbs: '1', level: 2, duration: 5 });
    // A task of level 3 is detail and stays out of the template, which keeps the phase of level 2.
    insertRow('schedule_tasks', { project_id: id, name: 'Detail', level: 3 });
    expect(await data(service.api.saveTemplate({ projectId: id }))).toMatchObject({
      name: 'Tower A Template',
      tax_rate: 0,
      holdback_rate: 0,
      labour_type: 'Non-Union',
      budget_lines: '[{"scope":"Drywall","description":null,"division_id":"09","division_name":null,"original_budget":5}]',
      schedule_phases: '[{"name":"Phase","duration":5,"level":2,"wbs":"1"}]',
    });
  });

  it('rates a project, and stores the rating of active ones only', async () => {
    const { id } = await create({ name: 'Tower', status: 'Active', progress: 40 });
    insertRow('masterformat_budget', { project_id: id, original_budget: 100, actual_cost: 95 });
    // 95 of 100 is spent at a progress of 40, which is critical; the same cost at a progress of 60
    // is merely at risk.
    expect(await data(service.api.computeHealth(id))).toMatchObject({ health: 'critical', budgetPct: 95, cpi: 1 });
    run("update projects set progress = 60, status = 'Planning' where id = ?", id);
    expect(await data(service.api.computeHealth(id))).toMatchObject({ health: 'at-risk' });
    // The second rating was answered but not stored, because the project was no longer active; the
    // first one remains.
    expect(value('select health from projects where id = ?', id)).toBe('critical');
  });

  it('scores and counts what is open', async () => {
    const { id } = await create({ name: 'Tower', budget: 100_000, contract_value: 200_000, status: 'planning' });
    await create({ name: 'Running', status: 'Active' });
    insertRow('cost_entries', { project_id: id, amount: 110_000, category: 'Direct', entry_date: '2026-01-05' });
    insertRow('cost_entries', { project_id: id, amount: 50_000, status: 'void' });
    insertRow('safety_incidents', { project_id: id, status: 'open' });
    insertRow('change_orders', { project_id: id, status: 'Approved', type: 'Addition', co_value: 14_000 });
    // Of the two change orders one counts as open: open_cos is 1 below.
    insertRow('change_orders', { project_id: id, status: 'Draft' });
    const scores = await data(service.api.getHealthScores());
    expect(scores.find(score => score.id === id)).toMatchObject({
      overall: 77,
      scheduleScore: 65,
      budgetScore: 80,
      safetyScore: 80,
      qualityScore: 100,
      coScore: 90,
      docsScore: 50,
    });
    const stats = await data(service.api.getPortfolioStats());
    expect(stats.map(project => project.name)).toEqual(['Running', 'Tower']);
    expect(stats[1]).toMatchObject({ open_cos: 1, open_safety: 1, open_rfis: 0, budget_pct: 0, last_cost_date: expect.any(String) });
  });
});

describe('deletion and duplication', () => {
  /** One row in every table that belongs to a project, parts included. */
  function fill(project: number): void {
    // The order of belongingTables matters: a row takes its parent from latest, which finds the
    // parent of this project only if that table was filled before.
    for (const table of belongingTables) {
      const record: Record<string, unknown> = {};
      for (const [name, column] of Object.entries(tables[table].columns)) {
        // Required columns without a preset get a filler. The text names table and project, so it
        // differs between two projects where a value has to be unique.
        if (column.notNull && column.preset === undefined) record[name] = column.type === 'TEXT' ? `${table}-${project}` : 0.5;
      }
      for (const { column, table: named } of referencesOf(table)) {
        const target = named === 'projects' ? project : named && belongingTables.includes(named) ? latest(named) : undefined;
        // Points the row at the project or at the newest row of the table it names. Where there is
        // no such target, a required column still holds the filler 0.5 and gets 1 instead; an
        // optional one stays unset.
        if (target !== undefined) record[column] = target;
        else if (record[column] === 0.5) record[column] = 1;
      }
      // The library belongs to no project, so the loop makes no row there and the price history
      // needs one of its own.
      if (table === 'component_price_history') record.library_component_id = insertRow('component_library', { name: 'Stud' }).id;
      // Tables that do not number their rows need an id from here.
      if (!tables[table].numbered) record.id = `${table}-${project}`;
      insertRow(table, record);
    }
  }
  // Goes by rowid, the order of insertion, since some ids are text.
  const latest = (table: TableName) => value<number | string>(`select id from ${table} order by rowid desc limit 1`);
  // Names the tables that still hold a row of the project, by the same condition from belongs for
  // each.
  const left = (project: number) =>
    belongingTables.filter(table => value<number>(`select count(*) from ${table} where ${belongs(table)}`, { project }));

  it('removes every row of the project and none of another, and appends to the audit chain', async () => {
    const [gone, stays] = [(await create({ name: 'Gone' })).id, (await create({ name: 'Stays' })).id];
    fill(gone);
    fill(stays);
    // A bid refers to the project without belonging to it: it outlives the deletion and just loses
    // the link.
    const bid = insertRow('bid_tracker', { project_name: 'Gone', project_id: gone }).id;
    const before = belongingTables.map(table => value<number>(`select count(*) from ${table}`)!);
    // Exactly two rows in each table, one for each project. Without this, the single row expected
    // after the deletion would prove nothing.
    expect(before.every(count => count === 2)).toBe(true);

    expect(await data(service.api.deleteProject(gone))).toEqual({ id: gone, skippedTables: [] });
    // One row is left in each table, and the next line shows that it is the one of the project
    // that stays. Either check alone would miss a wrong deletion.
    expect(belongingTables.filter(table => value(`select count(*) from ${table}`) !== 1)).toEqual([]);
    expect(left(stays)).toEqual(belongingTables);
    expect(value('select project_id from bid_tracker where id = ?', bid)).toBeNull();

    // A second deletion fails and leaves no entry: the log below has two, one for each project
    // really deleted.
    expect((await service.api.deleteProject(gone)).success).toBe(false);
    await data(service.api.deleteProject(stays));
    const log = rows<ChainedFields & { chain_hash: string; user_name: string }>('select * from audit_log order by id');
    expect(log.map(entry => entry.new_value)).toEqual([`{"project_id":${gone},"name":"Gone"}`, `{"project_id":${stays},"name":"Stays"}`]);
    // The first hash starts from CHAIN_START and the second from the first hash, so changing or
    // removing an earlier entry breaks those after it.
    expect(log[0]!.chain_hash).toBe(chainHash(CHAIN_START, log[0]!));
    expect(log[1]!.chain_hash).toBe(chainHash(log[0]!.chain_hash, log[1]!));
  });

  it('copies the plan of a project and nothing that happened', async () => {
    const { id } = await create({ name: 'Tower A', start_date: '2026-01-01', progress: 50, client: 'ACME' });
    const line = { scope: 'Concrete', description: 'Footings', division_id: '03', original_budget: 500 };
    insertRow('masterformat_budget', { ...line, project_id: id, actual_cost: 70 });
    insertRow('schedule_of_values', { project_id: id, description: 'Concrete', scheduled_value: 900, this_period: 100 });
    // The child has a lower id than its parent. A copy in order of id meets it before the parent's
    // new id exists, so the links can be set only once both are copied.
    const child = insertRow('schedule_tasks', { project_id: id, name: 'Pour', duration: 4, start_date: '2026-02-01', pct_complete: 30 }).id;
    const parent = insertRow('schedule_tasks', { project_id: id, name: 'Structure', summary: 1 }).id;
    run('update schedule_tasks set parent_id = ? where id = ?', parent, child);
    // The predecessor is an id kept as text, which no foreign key would correct; the copy has to
    // translate it.
    insertRow('schedule_tasks', { project_id: id, name: 'Strip', predecessor: String(child) });
    insertRow('cost_entries', { project_id: id, amount: 5 });
    run("update projects set contract_value = 900, contract_signed_date = '2026-01-01' where id = ?", id);
    // An approved change of 40 is part of what happened: the copy starts from 900, not from 940.
    await data(service.api.saveChangeOrder({ project_id: id, co_number: '1', co_value: 40, status: 'approved' }));

    const copy = await data(service.api.duplicateProject(id));
    expect(copy).toMatchObject({ name: 'Tower A (Copy)', status: 'planning', progress: 0, start_date: null, client: 'ACME' });
    expect(copy).toMatchObject({ contract_value: 900, contract_signed_date: null });
    expect(copy.project_code).toMatch(/^PROJ-\d{4}-[A-Z]{3}-\d{3}$/);
    const of = (table: string) => rows(`select * from ${table} where project_id = ? order by id`, copy.id);
    // The plan is kept and the result starts anew: the forecast is the original budget of 500
    // again, and the 70 already spent is gone.
    expect(of('masterformat_budget')).toMatchObject([{ ...line, forecast_cost: 500, actual_cost: 0 }]);
    expect(of('schedule_of_values')).toMatchObject([{ description: 'Concrete', scheduled_value: 900, this_period: 0 }]);
    const [pour, structure, strip] = of('schedule_tasks');
    // Both links lead to rows of the copy. With the old ids, the new schedule would hang on tasks
    // of the original.
    expect(strip!.predecessor).toBe(String(pour!.id));
    expect(pour).toMatchObject({ name: 'Pour', remaining_duration: 4, start_date: null, pct_complete: 0, parent_id: structure!.id });
    expect(of('cost_entries')).toEqual([]);

    await data(service.api.saveEstimateTree({ estimate: { project_id: copy.id, name: 'New work', total_amount: 120 } }));
    // The copy is unsigned, so the total of its estimate replaces the copied contract value of
    // 900.
    expect(value('select contract_value from projects where id = ?', copy.id)).toBe(120);
  });
});

it('every id column of a project table has a known target', () => {
  // These number rows of several tables, or of none that is kept.
  const open = ['notifications.record_id', 'email_log.record_id', 'cost_entries.wbs_id', 'scenarios.baseline_id'];
  // Collects the columns for which referencesOf finds no table. A new id column without a target
  // fails here until it gets one or is listed above, and a listed one that gains a target fails as
  // well.
  const unknown = belongingTables.flatMap(table =>
    referencesOf(table).flatMap(({ column, table: named }) => (named ? [] : [`${table}.${column}`])),
  );
  expect(unknown.sort()).toEqual(open.sort());
});

it('finds projects, RFIs and vendors, five of each', async () => {
  // Six projects match by their client, in capitals, so the five hits show the limit.
  for (let i = 1; i <= 6; i++) await create({ name: `Harbour ${i}`, client: 'CITY OF HALIFAX' });
  insertRow('rfis', { project_id: 3, rfi_number: 12, subject: 'Halifax stone' });
  // This number already has its prefix and must not get a second one, while the bare 12 above
  // becomes RFI-12.
  insertRow('rfis', { project_id: 3, rfi_number: 'RFI-013', subject: 'Halifax slate' });
  // The circumflex must not keep "halif" from finding this vendor.
  insertRow('vendors', { name: 'Acier Hâlifax', type: 'Supplier' });
  const hits = await data(service.api.globalSearch('halif'));
  expect(hits.map(hit => hit.type)).toEqual(['Project', 'Project', 'Project', 'Project', 'Project', 'RFI', 'RFI', 'Vendor']);
  expect(hits[5]).toEqual({ type: 'RFI', title: 'RFI-12: Halifax stone', id: 1, projectId: 3, module: 'submissions' });
  expect(hits[6]).toMatchObject({ title: 'RFI-013: Halifax slate' });
  // One letter is too short to search for, although it occurs in every project name here.
  expect(await data(service.api.globalSearch('h'))).toEqual([]);
});
