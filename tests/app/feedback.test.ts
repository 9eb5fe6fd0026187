import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { type RunningApplication, startApplication } from '../support/application.ts';
import { type MakersService, startMakersService } from '../support/cloud.ts';
import { createFirstAdministrator } from '../support/first-use.ts';
import { callService, showModule, skipFirstUse } from '../support/sample-application.ts';

let application: RunningApplication;
let maker: MakersService;
let page: Page;

beforeAll(async () => {
  maker = await startMakersService();
  vi.stubEnv('TESSALINE_CLOUD_URL', maker.address);
  application = await startApplication().finally(vi.unstubAllEnvs);
  page = application.page;
  await page.setViewportSize({ width: 1366, height: 768 });
  await skipFirstUse(page);
  await page.getByLabel('Work email').fill('owner@north.ca');
  await page.getByLabel(/^Password/).fill('northern-light');
  await page.keyboard.press('Enter');
  await createFirstAdministrator(page, 'owner@north.ca');
});
afterAll(async () => {
  await application?.close();
  await maker?.close();
});

const click = (name: string | RegExp, within: Pick<Page, 'getByRole'> = page) => within.getByRole('button', { name, exact: true }).click();
const shows = (text: string) => page.getByText(text).first().waitFor();

it('sends feedback, keeps the text after a refusal, and shows the team its entries', async () => {
  maker.replies['POST /v1/feedback'] = [500, 'rubbish'];
  await click('Send feedback');
  const dialog = page.getByRole('dialog', { name: 'Send feedback' });
  await click("Something's broken");
  await dialog.getByLabel('Tell us more').fill(' The total flickers ');
  await click('Send feedback', dialog);
  await shows('Send failed — try again');
  maker.replies['POST /v1/feedback'] = [200, {}];
  await click('Send feedback', dialog);
  await shows('Thanks — feedback sent.');
  const details = maker.bodies['POST /v1/feedback']!.at(-1);
  expect(details).toMatchObject({ category: 'bug', message: 'The total flickers', module: 'landing', userEmail: 'owner@north.ca' });

  maker.replies['GET /v1/feedback/recent'] = [403, { error: 'plan_expired' }];
  await showModule(page, 'feedback');
  await shows('plan_expired');
  maker.replies['GET /v1/feedback/recent'] = [
    200,
    { feedback: [{ created_at: '2026-04-09T15:00:00Z', details }, { details: '{"message":"More room for notes"}' }] },
  ];
  maker.replies['GET /v1/analytics/usage-summary'] = [200, { active_users_7d: 4, nps_avg_90d: 8.5 }];
  await click('Retry');
  await shows('8.5');
  await click('Other 1');
  expect(await page.getByRole('article').allInnerTexts()).toEqual([expect.stringContaining('More room for notes')]);
});

it('pushes the projects without their amounts, and exports security events that no spreadsheet runs', async () => {
  await showModule(page, 'settings');
  await page.getByRole('tab', { name: 'Email & Backup' }).click();
  maker.replies['POST /v1/projects/push-many'] = [200, 'rubbish'];
  await click('Push 2 projects');
  await shows('Push failed');
  maker.replies['POST /v1/projects/push-many'] = [200, { count: 1 }];
  await click('Push 2 projects');
  await shows('Pushed 1 project to cloud');
  const [{ projects }] = maker.bodies['POST /v1/projects/push-many'] as [{ projects: object[] }];
  expect(Object.keys(projects[0]!).join()).toBe('desktopLocalId,name,projectCode,clientName,address,province,status,isArchived');

  maker.replies['GET /v1/compliance/security-events'] = [
    200,
    { events: [{ timestamp: '2026-04-09T15:00:00Z', event_type: 'login_failed', email: '=cmd("x")' }] },
  ];
  await page.getByRole('tab', { name: 'Security' }).click();
  await click('Load events');
  await click('Export CSV');
  const file = join(application.userData, 'events.csv');
  await page.getByRole('dialog').getByLabel('File name').fill(file);
  await page.keyboard.press('Enter');
  await expect
    .poll(() => existsSync(file) && readFileSync(file, 'utf8'))
    .toBe(`Timestamp,Event Type,User,IP Address\n"2026-04-09T15:00:00Z","login_failed","'=cmd(""x"")",""`);
});

it('sends usage events only with consent', async () => {
  const visitAndLeave = async () => {
    await showModule(page, 'vendors');
    await showModule(page, 'feedback');
    await page.reload();
    await page.getByRole('navigation', { name: 'Modules' }).waitFor();
  };
  maker.replies['POST /v1/analytics/track'] = [200, {}];
  await callService(page, 'saveSettings', { telemetry_opted_in: '1', hbk_legal_consent_v1: '{"items":{"telemetry":{"granted":false}}}' });
  // The first visit still runs under "No thanks", the second under the refusal in the consent record.
  await visitAndLeave();
  await callService(page, 'saveSettings', { hbk_legal_consent_v1: '' });
  await visitAndLeave();
  expect(maker.asked).not.toContain('POST /v1/analytics/track');

  await visitAndLeave();
  await expect
    .poll(() => maker.bodies['POST /v1/analytics/track'])
    .toEqual([{ source: 'desktop', events: expect.arrayContaining([expect.objectContaining({ module: 'vendors' })]) }]);
});

it('warns while the cloud is down, and asks the survey once a day', async () => {
  maker.replies['GET /health'] = [503, {}];
  maker.replies['GET /v1/analytics/nps/eligible'] = [200, { eligible: true }];
  maker.replies['POST /v1/analytics/nps'] = [429, {}];
  await page.reload();
  const warning = page.getByText('Cloud server unreachable');
  await warning.waitFor();
  await click('0', page.getByRole('dialog', { name: 'Quick question' }));
  await click('Submit');
  await shows('Thanks for your feedback!');
  expect(maker.bodies['POST /v1/analytics/nps']).toEqual([{ score: 0, comment: null }]);

  maker.asked.length = 0;
  await page.reload();
  await warning.waitFor();
  maker.replies['GET /health'] = [200, {}];
  await click('Retry');
  await warning.waitFor({ state: 'hidden' });
  expect(maker.asked).not.toContain('GET /v1/analytics/nps/eligible');
});
