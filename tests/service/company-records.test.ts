import { createHash } from 'node:crypto';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { rows, value } from '../../src/service/core/database.ts';
import { insertRow } from '../../src/service/core/writer.ts';
import { data } from '../support/answer.ts';
import { startService, type TestService } from '../support/service.ts';

let service: TestService;
beforeEach(async () => {
  service = await startService();
});
afterEach(() => service.close());

it('returns an API key once and stores only its digest', async () => {
  const { raw, id } = await data(service.api.createApiKey({ label: 'Reports', scopes: 'read' }));
  expect(raw).toMatch(/^[\w-]{43}$/);
  expect(value('select key_hash from api_keys')).toBe(createHash('sha256').update(raw).digest('hex'));
  await data(service.api.revokeApiKey(id));
  expect(await data(service.api.getApiKeys())).toEqual([
    { id, label: 'Reports', scopes: 'read', last_used: null, created_at: expect.any(String), revoked: 1 },
  ]);
});

it('masks a webhook secret', async () => {
  const { id } = await data(service.api.saveWebhook({ label: 'Site', url: 'https://example.com', secret: 's3cret' }));
  const stored = value('select secret from webhook_subscriptions');
  const [shown] = await data(service.api.getWebhooks());
  expect([stored, shown!.secret]).toEqual([expect.stringMatching(/^enc:v1:/), '********']);
  await data(service.api.saveWebhook({ ...shown, active: 0 }));
  expect(value('select secret from webhook_subscriptions')).toBe(stored);
  await data(service.api.saveWebhook({ id, secret: '' }));
  expect((await data(service.api.getWebhooks()))[0]).toMatchObject({ secret: '', active: 0 });
});

it('lists the notices of a project and of the company until they are dismissed', async () => {
  const [mine, company, other] = [1, null, 2].map(project_id => insertRow('notifications', { project_id }).id);
  await data(service.api.markNotificationRead(mine!));
  expect((await data(service.api.getNotifications(1))).map(({ id, read }) => [id, read])).toEqual([
    [mine, 1],
    [company, 0],
  ]);
  await data(service.api.dismissNotification(company!));
  expect((await data(service.api.getAlerts())).map(({ id }) => id)).toEqual([mine, other]);
});

it('reads the audit log of one project, newest first and no further than asked', async () => {
  for (let i = 0; i < 201; i++)
    insertRow('audit_log', { project_id: i === 0 ? 2 : 1, action: 'save', timestamp: `2026-01-01T${1000 + i}` });
  const count = async (limit?: number) => (await data(service.api.getAuditLog(1, { limit }))).length;
  expect([await count(-5), await count(0), await count()]).toEqual([1, 200, 200]);
  expect(await data(service.api.getAuditLog(1, { limit: 1 }))).toMatchObject([{ timestamp: '2026-01-01T1200' }]);
  expect(await data(service.api.getAuditLog(undefined as never))).toEqual([]);
});

it('serves generic registers from their declarations', async () => {
  const { api } = service;
  for (let i = 0; i < 201; i++) insertRow('ai_agent_runs', { agent_type: 'a', project_id: null, run_at: `2026-01-01 ${1000 + i}` });
  const runs = await data(api.getAiAgentRuns());
  expect([runs.length, runs[0]!.run_at]).toEqual([200, '2026-01-01 1200']);
  insertRow('permits', { project_id: 1, type: 'Building' });
  expect(await data(api.getPermits(undefined as never))).toEqual([]);

  const project_id = insertRow('projects', { name: 'Tower' }).id;
  for (const [category, item, created_at] of [
    ['Tiles', 'Hall', '2026-01-03'],
    ['Doors', 'Front', '2026-01-01'],
  ]) {
    insertRow('client_selections', { project_id, category, item, created_at });
  }
  const categories = async (project?: number) => (await data(api.getClientSelections(project))).map(({ category }) => category);
  expect([await categories(project_id), await categories()]).toEqual([
    ['Doors', 'Tiles'],
    ['Tiles', 'Doors'],
  ]);

  const lead = await data(api.saveLead({ company_name: 'ACME' }));
  await data(api.saveLeadActivity({ lead_id: lead.id }));
  expect(await api.deleteLead(lead.id)).toEqual({ success: true, data: lead });
  expect(value('select count(*) from lead_activities')).toBe(0);
  expect(await api.deleteLead(lead.id)).toEqual({ success: true, data: lead });
});

it('names the permit of an inspection and the item of a warranty claim, which goes with its warranty', async () => {
  insertRow('projects', { name: 'Mill' });
  const permit_id = insertRow('permits', { project_id: 1, permit_number: 'BP-1' }).id;
  const warranty_id = insertRow('warranties', { project_id: 1, item_name: 'Roof' }).id;
  await data(service.api.saveRegulatoryInspection({ project_id: 1, permit_id }));
  await data(service.api.saveWarrantyClaim({ project_id: 1, warranty_id }));
  expect(await data(service.api.getRegulatoryInspections(1))).toMatchObject([{ permit_number: 'BP-1' }]);
  expect(await data(service.api.getWarrantyClaims(1))).toMatchObject([{ warranty_id, item_name: 'Roof' }]);
  await data(service.api.deleteWarranty(warranty_id));
  expect(await data(service.api.getWarrantyClaims(1))).toEqual([]);
});

it('tells which e-mail campaigns are due', async () => {
  const past = new Date(Date.now() - 1).toISOString();
  const campaigns = [
    { status: 'scheduled', send_date: past },
    { status: 'Scheduled', send_date: past },
    { status: 'scheduled' },
    { status: 'scheduled', send_date: '2999-01-01' },
  ];
  for (const campaign of campaigns) await data(service.api.saveEmailCampaign({ ...campaign, recipients: [{ name: 'A', email: 'a@b.c' }] }));
  expect(await data(service.api.dueEmailCampaigns())).toMatchObject([{ id: 1, recipients: '[{"name":"A","email":"a@b.c"}]' }]);
  expect(rows('select id from email_campaigns')).toHaveLength(4);
});

it('lists equipment allocations by project, by machine or both', async () => {
  for (const name of ['Mill', 'Depot']) insertRow('projects', { name });
  for (const [project_id, equipment_id] of [
    [1, 1],
    [1, 2],
    [2, 1],
  ]) {
    await data(service.api.saveEquipmentAllocation({ project_id, equipment_id, date: '2026-01-01' }));
  }
  const listed = async (of?: { project_id?: number; equipment_id?: number }) =>
    (await data(service.api.listEquipmentAllocations(of))).map(({ id }) => id);
  expect([await listed({ project_id: 1 }), await listed({ project_id: 1, equipment_id: 1 })]).toEqual([[2, 1], [1]]);
  expect([await listed({ project_id: 0 }), await listed()]).toEqual([
    [3, 2, 1],
    [3, 2, 1],
  ]);
});
