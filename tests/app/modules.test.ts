import { afterAll, beforeAll, expect, it } from 'vitest';
import { moduleIds } from '../../src/ui/shell/navigation/registry.ts';
import type { RunningApplication } from '../support/application.ts';
import { settled, showModule, startSampleApplication } from '../support/sample-application.ts';

const WITHOUT_NETWORK = /ECONNREFUSED|bad port/;

let application: RunningApplication;
const errors: string[] = [];

beforeAll(async () => {
  application = await startSampleApplication();
  const { page } = application;
  page.on('pageerror', error => errors.push(error.message));
  page.on('console', message => {
    if (message.type() === 'error') errors.push(message.text());
  });
});
afterAll(() => application?.close());

it.each(moduleIds)('%s opens without an error in the page or in the service', async id => {
  const { page } = application;
  errors.length = 0;
  const before = application.output().length;
  await showModule(page, id);
  const slot = page.locator(`.module-slot[data-module="${id}"]`);
  await expect.poll(() => slot.innerText()).not.toMatch(/^(Loading…)?$/);
  await page.waitForLoadState('networkidle');
  await settled(page);
  const refused =
    application
      .output()
      .slice(before)
      .match(/^\[IPC\].*/gm) ?? [];
  expect([...errors, ...refused.filter(text => !WITHOUT_NETWORK.test(text))]).toEqual([]);
  expect(await page.locator('[data-sonner-toast][data-type=error]').allInnerTexts()).toEqual([]);
  // What reaches beyond the screen would let the whole window scroll, and its title bar with it.
  expect(await page.evaluate(() => document.documentElement.scrollHeight - innerHeight)).toBe(0);
});
