import { afterEach, beforeEach, expect, it } from 'vitest';
import { inTransaction, row, rows, value } from '../../src/service/core/database.ts';
import { insertRow } from '../../src/service/core/writer.ts';
import { data } from '../support/answer.ts';
import { startService, type TestService } from '../support/service.ts';

let service: TestService;
let project: number;
beforeEach(async () => {
  service = await startService();
  project = insertRow('projects', { name: 'Tower' }).id;
});
afterEach(() => service.close());

it('completes an active project when its last deficiency is closed', async () => {
  const status = () => value('select status from projects');
  const open = { project_id: project, status: 'open' };
  const [first, last] = [await data(service.api.saveDeficiency(open)), await data(service.api.saveDeficiency(open))];
  await data(service.api.saveDeficiency({ id: first.id, project_id: project, status: 'Closed' }));
  expect(status()).toBe('Active');
  const saved = await data(service.api.saveDeficiency({ id: last.id, project_id: project, status: 'closed' }));
  expect([saved.completed, status()]).toEqual(['Tower', 'completed']);
  await data(service.api.updateProject(project, { status: 'Active' }));
  await data(service.api.saveDeficiency({ id: last.id, project_id: project, status: 'closed', notes: 'Checked again' }));
  expect(status()).toBe('Active');

  const waiting = insertRow('projects', { name: 'Waiting', status: 'on-hold' }).id;
  await data(service.api.saveDeficiency({ project_id: waiting, status: 'closed' }));
  expect(value('select status from projects where id = ?', waiting)).toBe('on-hold');
});

it('keeps the number of a deficiency as it was typed, and lists plain numbers in their order', async () => {
  for (const item_number of ['DEF-2', '2.10', '10', '3E12', '007', '2.9']) {
    await data(service.api.saveDeficiency({ project_id: project, item_number }));
  }
  const listed = await data(service.api.getDeficiencies(project));
  expect(listed.map(item => item.item_number)).toEqual(['2.9', '2.10', '3E12', '007', '10', 'DEF-2']);
});

it('lists all records of a project or stock item, however many there are', async () => {
  const item = insertRow('inventory_items', { name: 'Rebar' }).id;
  inTransaction(() => {
    for (let count = 0; count < 501; count++) {
      for (const table of ['action_items', 'site_photos', 'safety_inspections'] as const) insertRow(table, { project_id: project });
      insertRow('inventory_transactions', { item_id: item, type: 'receipt', qty: 1 });
    }
  });
  const { getActionItems, getSitePhotos, getSafetyInspections, getInventoryTransactions } = service.api;
  for (const list of [getActionItems, getSitePhotos, getSafetyInspections]) expect(await data<object[]>(list(project))).toHaveLength(501);
  expect(await data(getInventoryTransactions(item))).toHaveLength(501);
});

it('moves the finish of tasks that were under way on a lost day', async () => {
  const task = (start_date: string, end_date: string, status = 'not started', duration = 5) =>
    insertRow('schedule_tasks', { project_id: project, start_date, end_date, status, duration });
  task('2026-04-01', '2026-04-30', 'in progress', 30);
  task('2026-04-30', '2026-12-31');
  task('2026-04-01', '2026-04-29');
  task('2026-04-01', '2026-05-30', 'completed');
  task('', '2026-05-30');
  const lost = { project_id: project, weather_date: '2026-04-30' };
  expect(await data(service.api.logWeatherDay({ ...lost, impact_days: 2 }))).toEqual({ id: 1, tasks_shifted: 2 });
  const ends = () => rows<{ end_date: string }>('select end_date from schedule_tasks order by id').map(({ end_date }) => end_date);
  expect(ends()).toEqual(['2026-05-02', '2027-01-02', '2026-04-29', '2026-05-30', '2026-05-30']);
  // A typed duration stays.
  expect(rows('select duration from schedule_tasks order by id limit 2')).toEqual([{ duration: 32 }, { duration: 5 }]);
  await data(service.api.logWeatherDay({ ...lost, impact_days: -3 }));
  expect(ends()[0]).toBe('2026-05-03');
  expect(await data(service.api.getWeatherDays(project))).toMatchObject([{ impact_days: 2 }, { impact_days: 1 }]);
});

it('a task follows the same task whatever codes the others take, and none when that is deleted', async () => {
  const task = (fields: object) => insertRow('schedule_tasks', { project_id: project, ...fields }).id;
  const [slab, frame] = [task({ wbs: '1.4' }), task({ wbs: '1.5', predecessor: '1.4' })];
  const roof = task({ wbs: '1.6', predecessor: '1.5' });
  const predecessors = () =>
    rows<{ predecessor: string }>('select predecessor from schedule_tasks order by id').map(row => row.predecessor);
  await data(service.api.saveScheduleTask({ id: slab, wbs: '2.1' }));
  expect(predecessors()).toEqual([null, '2.1', '1.5']);
  // The code is taken over by a task that stands before its owner, and by a new one.
  await data(service.api.saveScheduleTask({ id: slab, wbs: '1.5' }));
  await data(service.api.saveScheduleTask({ project_id: project, wbs: String(slab) }));
  expect(predecessors()).toEqual([null, '1.5', `#${frame}`, null]);
  await data(service.api.deleteScheduleTask(slab));
  await data(service.api.saveScheduleTask({ id: roof, wbs: '1.5' }));
  expect(predecessors()).toEqual([null, `#${frame}`, null]);
});

it('keeps one field log a day', async () => {
  const log = { project_id: project, date: '2026-04-30', weather: 'Rain', workforce_count: 4 };
  const { id } = await data(service.api.saveFieldLog(log));
  expect(await data(service.api.saveFieldLog({ id: 99, project_id: project, date: log.date, delays: 'Crane' }))).toEqual({ id });
  expect(await data(service.api.getFieldLog(project, log.date))).toMatchObject({ ...log, delays: 'Crane' });
  expect(await data(service.api.getFieldLog(project, '2026-05-01'))).toBeNull();
  expect(await data(service.api.getFieldLogs(project))).toMatchObject([{ date: log.date, weather: 'Rain', delays: 'Crane' }]);
});

it('keeps one row for a closeout item that two computers have written', async () => {
  const item = { project_id: project, section_key: 'financial', item_label: 'Final invoice sent' };
  for (const written of [{ completed: 1 }, { notes: 'By mail' }]) await data(service.api.saveCloseoutItem({ ...item, ...written }));
  expect(await data(service.api.getCloseoutItems(project))).toMatchObject([{ ...item, completed: 1, notes: 'By mail' }]);
});

it('keeps the punches of two computers that were made at the same time', async () => {
  const { saveTimeClock, getTimeClock } = service.api;
  await data(saveTimeClock({ key: 'entries', data: [{ id: 1, status: 'active' }, { id: 2 }] }));
  await Promise.all([
    data(saveTimeClock({ put: [{ id: 1, status: 'completed' } as { id: number }] })),
    data(saveTimeClock({ key: 'entries', put: [{ id: 3 }], remove: [2] })),
  ]);
  expect(await data(getTimeClock())).toEqual([{ id: 3 }, { id: 1, status: 'completed' }]);

  await data(saveTimeClock({ key: 'geofences', put: { 7: { radius_m: 200 }, 8: { radius_m: 50 } } }));
  await data(saveTimeClock({ key: 'geofences', put: { 8: { radius_m: 60 } }, remove: [7] }));
  expect(await data(getTimeClock('geofences'))).toEqual({ 8: { radius_m: 60 } });

  expect(await saveTimeClock({ key: 'settings' as 'entries', data: 1 })).toEqual({ success: false, error: 'timeclock:save — unknown key' });
  const tooLong = 'x'.repeat(20 * 1024 * 1024 - 1);
  expect(await saveTimeClock({ data: tooLong })).toEqual({ success: false, error: 'timeclock:save — payload too large' });
  expect(await data(getTimeClock())).toHaveLength(2);
});

it('computes the carbon of an entry, and adds only the starter rows that are missing', async () => {
  const { api } = service;
  const { id } = await data(api.saveSustainabilityEntry({ project_id: project, qty: 2.5, kg_co2e_per_unit: 280, total_kg_co2e: 1 }));
  await data(api.saveSustainabilityEntry({ id, notes: 'Slab' }));
  expect(value('select total_kg_co2e from sustainability_entries')).toBe(700);

  insertRow('carbon_factors', { name: 'Ceramic tile', unit: 'm2', kg_co2e_per_unit: 1 });
  expect(await data(api.seedCarbonFactors())).toEqual({ added: 20 });
  expect(value("select kg_co2e_per_unit from carbon_factors where name = 'Ceramic tile'")).toBe(1);
  const other = insertRow('projects', { name: 'Other' }).id;
  expect(await data(api.seedLeedCredits(other))).toEqual({ added: 19 });
  expect(await data(api.seedLeedCredits(project))).toEqual({ added: 19 });
  expect(await data(api.seedLeedCredits(project))).toEqual({ added: 0 });
  expect(row('select sum(possible_points) as points from leed_credits where project_id = ?', project)).toEqual({ points: 75 });
});
