import { afterEach, beforeEach, expect, it } from 'vitest';
import { run, value } from '../../src/service/core/database.ts';
import { insertRow } from '../../src/service/core/writer.ts';
import { data } from '../support/answer.ts';
import { treeWith } from '../support/estimate.ts';
import { startService, type TestService } from '../support/service.ts';

let service: TestService;
let api: TestService['api'];
beforeEach(async () => {
  service = await startService();
  api = service.api;
  run('delete from component_library');
});
afterEach(() => service.close());

const rate = (name: string, fields: Record<string, unknown> = {}) => insertRow('component_library', { name, ...fields }).id;
const names = (rates: { name: string }[]) => rates.map(({ name }) => name);

it('searches without case and without wildcards, the most used first', async () => {
  rate('Gypsum board', { category: 'Drywall' });
  const tagged = rate('Shaft liner', { category: 'Drywall', tags: 'GYP' });
  rate('Waste 10%', { category: 'drywall' });
  await data(api.incrementLibraryUseCount(tagged));
  expect(names(await data(api.listComponentLibrary('gyp')))).toEqual(['Shaft liner', 'Gypsum board']);
  expect(names(await data(api.listLibraryByCategory({ q: 'gyp' })))).toEqual(['Gypsum board']);
  expect(names(await data(api.listLibraryByCategory({ q: '%' })))).toEqual(['Waste 10%']);
  expect(names(await data(api.listLibraryByCategory({ category: 'drywall' })))).toEqual(['Waste 10%']);
});

it('counts rates without a scope, and deletes a category in any case with its price history', async () => {
  const id = rate('ACM panel', { category: 'Cladding', scope: 'ACM' });
  rate('Trim', { category: 'Cladding', scope: '' });
  rate('Unfiled');
  await data(api.recordPriceHistory({ library_component_id: id, labour_rate: 9 }));
  expect(await api.recordPriceHistory({ library_component_id: 99_999 })).toMatchObject({ success: false });
  expect(await data(api.listLibraryCategoryTree())).toEqual([{ category: 'Cladding', count: 2, scopes: ['ACM'] }]);
  expect(await data(api.deleteLibraryCategory('CLADDING'))).toEqual({ deleted: 2 });
  expect(value('select count(*) from component_price_history')).toBe(0);
});

it("repairs generic scopes, and the user's own only when forced", async () => {
  rate('EIFS base coat', { category: 'Cladding', scope: 'Cladding' });
  rate('EIFS finish', { category: 'Cladding', scope: 'Mine' });
  expect(await data(api.repairLibraryScopes({ force: false }))).toEqual({ updated: 1, scanned: 78 });
  expect(await data(api.listLibraryScopes())).toEqual(['EIFS', 'Mine']);
  expect(await data(api.repairLibraryScopes({ force: true }))).toMatchObject({ updated: 2 });
});

it('matches a line with the newest priced rate of its name, scope and unit', async () => {
  const prices = [
    ['vapour barrier', 'Insulation and Air', 'sqft', 9],
    ['Vapour Barrier', 'Insulation', 'sqft', 7],
    ['vapour barrier', 'INSULATION', 'SF', 0.2],
    ['Vapour Barrier', 'Insulation', 'ea', 75],
    ['Vapour Barrier', 'Insulation', 'sqft', 0],
  ] as const;
  for (const [name, scope, unit, default_labour_rate] of prices) rate(name, { scope, unit, default_labour_rate });
  rate('2" Batts', { category: 'Insulation', unit: 'm2', default_material_rate: 4 });
  const project = { id: insertRow('projects', { name: 'Clinic' }).id };
  const tree = treeWith(
    {},
    [
      [{ name: 'Insulation' }, [{}, { name: 'Vapour Barrier ' }, { name: '2″ Batts', unit: 'sqm' }, { name: '2″ Batts', unit: 'pc' }]],
      [{ name: 'drywall' }],
    ],
    project,
  );
  insertRow('trade_templates', { trade_name: 'Drywall', template_name: 'P1' });
  const { id } = await data(api.saveEstimateTree(tree));
  expect(await data(api.matchLibraryRates(id))).toMatchObject([
    { trade_name: 'Insulation', library_labour_rate: 0.2, library_material_rate: 0 },
    { name: '2″ Batts', library_material_rate: 4 },
  ]);
  expect((await data(api.listEstimateTradeNames())).filter(name => /^(drywall|insulation)$/i.test(name))).toEqual([
    'Drywall',
    'Insulation',
    'drywall',
  ]);
});

it('seeds a board once, and finds a class by its longest pattern that compiles', async () => {
  expect(await data(api.seedWsibDefaults())).toEqual({ inserted: 16, authority: 'WSIB ON' });
  expect(await data(api.seedWsibDefaults('WSIB ON'))).toEqual({ skipped: true, count: 16 });
  await data(api.saveWsibClassRate({ authority: 'WSIB ON', trade_pattern: '(steel'.repeat(9), rate_pct: 99 }));
  const rateOf = async (tradeName: string, authority?: string) => (await data(api.lookupWsibRate({ tradeName, authority }))).rate_pct;
  const trades = ['Structural Steel Framing', 'Drywall & Finishing', 'Roof Insulation', 'Elevators', ''];
  expect(await Promise.all(trades.map(trade => rateOf(trade)))).toEqual([5.4, 3.1, 4.4, null, null]);
  expect(await rateOf('Drywall', 'WCB AB')).toBeNull();
});
