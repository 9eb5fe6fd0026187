import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { moduleIds, moduleRegistry, projectFreeModules } from '../../src/ui/shell/navigation/registry.ts';
import type { RunningApplication } from '../support/application.ts';
import { fillContractor } from '../support/sample/index.ts';
import { callService, type SampleOptions, settled, showModule, signInAs, startSampleApplication } from '../support/sample-application.ts';
import { accessibilityFaults, layoutFaults, visitScreens } from '../support/screens.ts';

const WITHOUT_NETWORK = /ECONNREFUSED|bad port/;
const SMALLEST_WINDOW = { width: 1024, height: 640 };

let application: RunningApplication;
const pageErrors: string[] = [];
let outputRead = 0;

/** Starts with no project selected. */
async function start(fill: SampleOptions['fill']): Promise<void> {
  application = await startSampleApplication({ fill, project: 0 });
  const { page } = application;
  await page.setViewportSize(SMALLEST_WINDOW);
  page.on('pageerror', error => pageErrors.push(error.message));
  page.on('console', message => {
    if (message.type() === 'error') pageErrors.push(message.text());
  });
  outputRead = 0;
}

async function selectProject(id: number): Promise<void> {
  const { page } = application;
  await page.evaluate(id => localStorage.setItem('hbk:last-project-id', String(id)), id);
  await page.reload();
  await page.locator('.module-slot').waitFor();
}

const openTab = () => application.page.locator('.module-slot:not([hidden]) [role=tab][aria-selected=true]').first();

/** Errors of the page, refusals in the service's log and error toasts, since the last call. */
async function takeErrors(): Promise<string[]> {
  const output = application.output();
  const refusals = output.slice(outputRead).match(/^\[IPC\].*/gm) ?? [];
  outputRead = output.length;
  const toasts = await application.page.locator('[data-sonner-toast][data-type=error]').allInnerTexts();
  return [...pageErrors.splice(0), ...refusals.filter(text => !WITHOUT_NETWORK.test(text)), ...toasts];
}

/** Opens a module and each of its tabs. `check` finds further faults of the screen that is shown. */
async function expectSoundScreens(id: string, check?: () => Promise<string[]>): Promise<void> {
  const { page } = application;
  const faults: string[] = [];
  await visitScreens(page, id, async tabs => {
    const text = await page.locator('.module-slot:not([hidden])').innerText();
    const wrongTexts = text.trim()
      ? (text.match(/\bNaN\b|\bundefined\b|\bInfinity\b|Invalid Date|\[object /g) ?? [])
      : ['nothing is shown'];
    const found = [...wrongTexts, ...(await layoutFaults(page)), ...((await check?.()) ?? []), ...(await takeErrors())];
    faults.push(...found.map(fault => `${tabs.join(' > ')}: ${fault}`));
  });
  expect(faults).toEqual([]);
}

describe('an empty company', () => {
  beforeAll(() => start(() => {}));
  afterAll(() => application?.close());

  it.each([...projectFreeModules])('%s opens without any project', id => expectSoundScreens(id));

  it('every other module asks for a project', async () => {
    const { page } = application;
    for (const id of moduleIds.filter(id => !projectFreeModules.has(id))) {
      await showModule(page, 'feedback');
      await callService(page, 'navigateTo', id);
      await page.locator('main > .notice').getByText('No project selected').waitFor();
    }
    expect(await takeErrors()).toEqual([]);
  });

  it('a request that no module could take opens no form on a later visit', async () => {
    const { page } = application;
    await page.keyboard.press('Control+k');
    await page.getByRole('option').first().waitFor();
    await page.keyboard.type('Add Trade / New');
    await page.getByRole('option', { name: /Add Trade/ }).click();
    await showModule(page, 'landing');
    await callService(page, 'createProject', { name: 'Erin Mills Clinic' });
    await page.getByRole('button', { name: 'Select project' }).first().click();
    await page.locator('.popover').getByText('Erin Mills Clinic').click();
    await showModule(page, 'cost-control');
    await page.getByRole('button', { name: 'Add Trade' }).first().waitFor();
    await settled(page);
    expect(await page.getByRole('dialog').count()).toBe(0);
  });

  describe('with a project that has no records', () => {
    beforeAll(async () => {
      const { data } = await callService<{ data: { id: number } }>(application.page, 'createProject', { name: 'King Street Lofts' });
      await selectProject(data.id);
    });
    it.each(moduleIds)('%s opens', id => expectSoundScreens(id));
  });
});

describe('the sample company', () => {
  beforeAll(async () => {
    let school = 0;
    await start(async ({ api }) => ({ school } = await fillContractor(api)));
    await selectProject(school);
  });
  afterAll(() => application?.close());

  it('the frame around the modules is accessible', async () => {
    await settled(application.page);
    expect(await accessibilityFaults(application.page, 'body')).toEqual([]);
  });

  it.each([
    ['procurement', 'Purchase Orders'],
    ['purchase-orders', 'Purchase Orders'],
    ['material-requisitions', 'Material Requests'],
    ['fieldlog', 'Field Log'],
    ['handover', 'Owner Handover'],
    ['warranty', 'Warranty'],
    ['team', 'Cloud team'],
  ])('%s arrives on the tab %s', async (id, tab) => {
    await showModule(application.page, id);
    await expect.poll(() => openTab().innerText()).toContain(tab);
  });

  it('the company menu leads to the tabs of the settings', async () => {
    const { page } = application;
    for (const [entry, tab] of [
      ['Email (SMTP)', 'Email & Backup'],
      ['Financials', 'Company'],
      ['Appearance', 'Appearance'],
      ['Backup & Restore', 'Email & Backup'],
      ['Legal & Disclaimers', 'About'],
      ['Company Profile', 'Company'],
    ]) {
      await page.getByRole('button', { name: 'Company menu' }).click();
      await page.getByRole('menuitem', { name: entry }).click();
      await expect.poll(() => openTab().innerText()).toBe(tab);
    }
  });

  it('a toast keeps off the Save button of a form, and clicks go through it', async () => {
    const { page } = application;
    await showModule(page, 'settings');
    await page.getByRole('tab', { name: 'Company' }).click();
    await page.keyboard.press('Control+s');
    const toast = page.locator('[data-sonner-toast]').first();
    await toast.waitFor();
    const [note, save] = await Promise.all([toast.boundingBox(), page.getByRole('button', { name: 'Save Changes' }).boundingBox()]);
    expect(note!.x + note!.width).toBeLessThanOrEqual(save!.x);
    const middle = [note!.x + note!.width / 2, note!.y + note!.height / 2] as const;
    expect(await page.evaluate(([x, y]) => document.elementFromPoint(x, y)?.closest('[data-sonner-toaster]') === null, middle)).toBe(true);
    await toast.waitFor({ state: 'detached' });
  });

  // An id that enters another module's screen shows nothing that axe-core has not seen there.
  it.each(moduleIds)('%s opens and is accessible', id =>
    expectSoundScreens(id, moduleRegistry[id].entry ? undefined : () => accessibilityFaults(application.page)),
  );

  it.each([
    ['estimating', 'Gymnasium addition — tender', 'Estimate Cover Sheet'],
    ['ar', 'New Claim', 'Claim Details'],
  ])('the editor of %s fits the window and is accessible', async (id, opener, heading) => {
    const { page } = application;
    await showModule(page, id);
    const screen = page.locator('.module-slot:not([hidden])');
    await screen.getByText(opener, { exact: true }).click();
    await screen.getByText(heading).waitFor();
    await settled(page);
    expect([...(await layoutFaults(page)), ...(await accessibilityFaults(page)), ...(await takeErrors())]).toEqual([]);
  });

  describe('for a role that may only read', () => {
    beforeAll(() => signInAs(application.page, 'viewer'));
    it.each(moduleIds)('%s opens', id => expectSoundScreens(id));
  });
});
