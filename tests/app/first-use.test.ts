import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type RunningApplication, removeUserData, startApplication } from '../support/application.ts';
import { createFirstAdministrator } from '../support/first-use.ts';
import { callService, settled, showModule } from '../support/sample-application.ts';

const userData = mkdtempSync(join(tmpdir(), 'hbk-first-use-'));
let application: RunningApplication;
let page: Page;

async function start(): Promise<void> {
  application = await startApplication({ userData });
  page = application.page;
  await page.setViewportSize({ width: 1366, height: 768 });
}
beforeAll(start);
afterAll(async () => {
  await application?.close();
  await removeUserData(userData);
});

const storedSettings = async () => (await callService<{ data: Record<string, string> }>(page, 'getSettings')).data;
const click = (name: string) => page.getByRole('dialog').getByRole('button', { name, exact: true }).click();
const shows = (text: string) => page.getByText(text).first().waitFor();

it('leads a new company through the wizard to project setup', async () => {
  await createFirstAdministrator(page, 'marie@gmail.com');
  await shows("You're ready to build.");
  await page.keyboard.press('Enter');
  await shows('Tell us about your business.');
  await page.keyboard.type('Toitures Tremblay & Fils');
  await page.getByLabel('Primary Trade').fill('Roofing');
  await page.getByLabel('Province').selectOption('BC');
  await shows('Tax 12.00% will be applied for BC.');
  await click('Continue');

  await page.getByLabel('End User License Agreement').check();
  await click('Skip onboarding');
  expect(await page.getByRole('button', { name: 'Create my first project' }).isDisabled()).toBe(true);
  await page.getByLabel('acknowledge the Privacy Policy').check();
  await page.getByLabel('anonymous diagnostic data').check();
  await click('Create my first project');

  await shows('marie@gmail.com looks like a Gmail account.');
  await page.locator('[data-module=project-setup]:not([hidden])').waitFor();
  expect(await storedSettings()).toMatchObject({
    company_name: 'Toitures Tremblay & Fils',
    wsib_rate: '9.92',
    default_province: 'BC',
    overhead_pct: '15',
    hbk_consent_telemetry: '1',
    hbk_consent_marketing: '0',
  });
  await click('Not now');
});

it('asks about crash reports and mail at the next start, one at a time, and then gives the tour', async () => {
  await page.reload();
  await shows('Help us improve Tessaline');
  expect(await page.getByRole('dialog').count()).toBe(1);
  await click('Accept — help improve the app');
  await click('Yes, link it');
  await expect.poll(() => page.getByLabel('SMTP Host').inputValue()).toBe('smtp.gmail.com');
  // The password that is still needed must be in sight.
  const password = page.getByLabel('Password', { exact: true });
  await expect.poll(() => password.evaluate(field => field.getBoundingClientRect().bottom < innerHeight)).toBe(true);

  await click('Next');
  await click('Minimize');
  await shows('Tour paused · 2/5');
  await page.getByRole('button', { name: 'Resume' }).click();
  for (const button of ['Next', 'Next', 'Next', 'Get started']) await click(button);
  expect(await page.evaluate(() => localStorage.getItem('hbk:product-tour-completed-v2'))).toBe('1');
});

it('says that a consent is withdrawn only when it is', async () => {
  await page.getByRole('tab', { name: 'Security' }).click();
  const withdraw = page.getByRole('button', { name: 'Withdraw' });
  await page.evaluate(
    () => Object.assign(window, { setItem: Storage.prototype.setItem }) && void Object.assign(Storage.prototype, { setItem() {} }),
  );
  await withdraw.click();
  await shows('Your consent could not be withdrawn.');
  await page.evaluate(() => void Object.assign(Storage.prototype, { setItem: Reflect.get(window, 'setItem') }));
  await withdraw.click();
  await shows('Consent withdrawn.');
  expect(JSON.parse((await storedSettings())['hbk_legal_consent_v1']!).items).toMatchObject({
    eula: { granted: true },
    telemetry: { granted: false },
  });
});

it('keeps the company and its consents when the wizard comes up again and is skipped', async () => {
  await callService(page, 'saveSettings', { hbk_onboarding_completed_v1: '' });
  const before = await storedSettings();
  await page.evaluate(() => ['hbk_onboarding_completed_v1', 'hbk_legal_consent_v1'].map(key => localStorage.removeItem(key)));
  await page.reload();
  await click('Skip onboarding');
  await page.getByRole('dialog', { name: 'Welcome onboarding' }).waitFor({ state: 'detached' });
  expect(await storedSettings()).toEqual({ ...before, hbk_onboarding_completed_v1: 'true' });
});

it('seeds demonstration records once it is armed, beside those of the user', async () => {
  await page.evaluate(() => localStorage.setItem('hbk.customReports', '[{"id":1}]'));
  await callService(page, 'saveSettings', { demo_seed_pending: '1' });
  await expect.poll(storedSettings).toMatchObject({ demo_seed_pending: '0' });
  const lengths = await page.evaluate(() =>
    ['hbk.customReports', 'hbk.aiWorkflows'].map(key => JSON.parse(localStorage.getItem(key)!).length),
  );
  expect(lengths).toEqual([1, 3]);
});

it('leaves deleted sample bids deleted on the next computer that opens the company', async () => {
  const bids = async () => (await callService<{ data: { id: number }[] }>(page, 'getBidTracker')).data;
  expect(await bids()).toHaveLength(3);
  for (const { id } of await bids()) await callService(page, 'deleteBidTracker', id);
  await page.evaluate(() => localStorage.removeItem('hbk.bidsSeeded'));
  await page.reload();
  await page.getByRole('navigation', { name: 'Modules' }).waitFor();
  await settled(page);
  expect(await bids()).toEqual([]);
});

it('offers the sample project at the next start once every project is deleted', async () => {
  const { data: projects } = await callService<{ data: { id: number }[] }>(page, 'getProjects');
  for (const { id } of projects) await callService(page, 'deleteProject', id);
  await application.close();
  await start();

  await click('Load sample');
  await shows('Sample project loaded: Maple Point Tower');
  await showModule(page, 'project-setup');
  await page.getByRole('row').filter({ hasText: 'Maple Point Tower' }).waitFor();
});
