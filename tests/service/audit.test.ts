import { setImmediate } from 'node:timers/promises';
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { Answer } from '../../src/contract/operation.ts';
import { appendAudit } from '../../src/service/audit/chain.ts';
import { inTransaction, run } from '../../src/service/core/database.ts';
import { insertRow } from '../../src/service/core/writer.ts';
import { startService, type TestService } from '../support/service.ts';

let service: TestService;
beforeEach(async () => {
  service = await startService();
});
afterEach(() => service.close());

async function data<T>(answer: Promise<Answer<T>>): Promise<T> {
  const given = await answer;
  if (!given.success) throw new Error(given.error);
  return given.data;
}

/** Two rows from before there was a chain, and five chained ones with the ids 3 to 7. */
async function log() {
  for (const action of ['old', 'older']) run('insert into audit_log (action) values (?)', action);
  for (const amount of [1, 2, 3, 4, 5]) {
    await data(service.api.logAudit({ action: 'UPDATE', entity: 'cost_entries', entity_id: amount, changes: `{"amount":${amount}}` }));
  }
}
const putIn = (id: number) => `insert into audit_log (id, action, timestamp) values (${id}, 'UPDATE', '2026-03-01')`;

it.each([
  ['nothing', [], []],
  ['an edited value', ["update audit_log set new_value = '{}' where id = 5"], [5]],
  ['an edited value with a hash of its own', ["update audit_log set new_value = '{}', chain_hash = 'abc' where id = 7"], [7]],
  ['a removed row', ['delete from audit_log where id = 5'], [6]],
  ['a removed last row', ['delete from audit_log where id = 7'], [7]],
  ['a whole log removed', ['delete from audit_log'], [7]],
  ['an emptied hash', ['update audit_log set chain_hash = null where id = 5'], [6]],
  ['a row put in at the end', [putIn(8)], [8]],
  ['a row put in between', ['update audit_log set id = 9 where id = 7', 'update audit_log set id = 8 where id = 6', putIn(6)], [6]],
])('finds %s', async (_what, changes, faults) => {
  await log();
  for (const change of changes) run(change);
  const { ok, errors } = await data(service.api.verifyAuditChain());
  expect(errors.map(({ id }) => id)).toEqual(faults);
  expect(ok).toBe(faults.length === 0);
});

it('verifies a long chain to its end, and answers other operations meanwhile', async () => {
  inTransaction(() => {
    for (let id = 1; id <= 5000; id++) appendAudit({ action: 'INSERT', entity: 'rfis', entity_id: id });
  });
  run('update audit_log set record_id = 0 where id = 4900');
  const finished: string[] = [];
  const verifying = data(service.api.verifyAuditChain()).finally(() => finished.push('verification'));
  await setImmediate();
  await service.api.getSettings().then(() => finished.push('settings'));
  expect(await verifying).toMatchObject({ ok: false, errors: [{ id: 4900 }], rowsChecked: 5000 });
  expect(finished).toEqual(['settings', 'verification']);
});

it('lists the newest rows first, by project, user and day', async () => {
  const entries = [
    { project_id: 1, user_name: 'Ann Lee', timestamp: '2026-03-01T08:00:00.000Z' },
    { project_id: 1, user_name: 'Max Roy', timestamp: '2026-03-02T23:59:59.000Z' },
    { project_id: 2, user_name: 'Ann Lee', timestamp: '2026-03-03T00:00:00.000Z' },
    { timestamp: '2026-03-04T00:00:00.000Z' },
  ];
  for (const entry of entries) insertRow('audit_log', { action: 'INSERT', ...entry });
  const ids = async (answer: Promise<Answer<{ id: number }[]>>) => (await data(answer)).map(({ id }) => id);
  expect(await ids(service.api.getAuditLog(1))).toEqual([2, 1]);
  expect(await ids(service.api.getAuditLog(1, { limit: -5 }))).toEqual([2]);
  expect(await ids(service.api.getAuditLogAll())).toEqual([4, 3, 2, 1]);
  expect(await ids(service.api.getAuditLogAdvanced({ userFilter: 'ann' }))).toEqual([3, 1]);
  expect(await ids(service.api.getAuditLogAdvanced({ projectId: 1, fromDate: '2026-03-02', toDate: '2026-03-02' }))).toEqual([2]);
});

it('signs a row with the name of whoever is signed in and the present time, whatever the window sends', async () => {
  await data(service.api.logAudit({ action: 'INSERT', user_name: 'Somebody Else', timestamp: '2020-01-01T00:00:00.000Z' } as never));
  const [logged] = await data(service.api.getAuditLogAll());
  expect(logged!.user_name).toBe('test-admin');
  expect(Date.now() - Date.parse(logged!.timestamp!)).toBeLessThan(60_000);
});
