import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { RunningApplication } from '../support/application.ts';
import { pdfPages } from '../support/pdf.ts';
import { callService, showModule, startSampleApplication } from '../support/sample-application.ts';

let application: RunningApplication;
let page: Page;
beforeAll(async () => {
  application = await startSampleApplication({ rows: 200 });
  page = application.page;
  await showModule(page, 'vendors');
  await page.locator('.module-slot:not([hidden]) td').first().waitFor();
});
afterAll(() => application?.close());

const preview = () => page.getByRole('dialog', { name: 'Print Preview' });
const closePreview = async () => {
  await page.keyboard.press('Escape');
  await preview().waitFor({ state: 'detached' });
};
const phones = (text: string) => text.match(/416-555-01\d\d/g)?.length;

test.each([
  ['the list', () => page.locator('.heading').getByRole('button', { name: 'Print', exact: true }).click()],
  ['the screen', () => page.getByRole('button', { name: 'Print Current View' }).click()],
])('%s leaves the window as a PDF with every row, also those that were out of sight', async (what, print) => {
  const path = join(application.userData, `${what} 1.2`);
  const file = `${path}.pdf`;
  writeFileSync(file, 'old');
  await print();
  await preview().getByRole('button', { name: 'Save PDF' }).click();
  const name = page.getByLabel('File name');
  await expect.poll(() => name.inputValue()).toMatch(/^Vendor.*\.pdf$/);
  await name.fill(path);
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await page.getByRole('button', { name: 'Replace' }).click();
  await expect.poll(() => readFileSync(file, 'latin1')).toMatch(/^%PDF/);

  const pages = await pdfPages(readFileSync(file));
  expect(phones(pages.join(' '))).toBe(200);
  for (const text of pages) expect(text).toMatch(/Contact\s+Phone\s+Email/i);
  expect(await preview().getByText(`Page ${pages.length} of ${pages.length}`).count()).toBe(1);
  await closePreview();
});

test('Print hands the document to a window of its own', async () => {
  await page.getByRole('button', { name: 'Print Current View' }).click();
  const opened = page.context().waitForEvent('page');
  await preview().getByRole('button', { name: 'Print', exact: true }).click();
  const shown = await opened;
  await shown.waitForLoadState();
  expect(await shown.title()).toBe('Vendor & Material List');
  expect(phones(await shown.locator('body').innerText())).toBe(200);
  await closePreview();
});

const openPreview = async () => {
  await page.keyboard.press('Control+p');
  await preview()
    .getByText(/^\d+ pages?$/)
    .waitFor();
  return preview().frameLocator('iframe');
};
test.each([
  ['schedule', '.gantt li', 150],
  ['leads', '.tile', 200],
  ['directory', '.contact .name', 150],
  ['site-photos', '.site-photos li', 150],
])('%s is printed with all its records, which are no table rows', async (id, record, count) => {
  await showModule(page, id);
  await page.locator(`.module-slot:not([hidden]) ${record}`).first().waitFor();
  const paper = await openPreview();
  expect(await paper.locator(record).filter({ hasText: /\w/ }).count()).toBe(count);
  await closePreview();
});

test.each([
  ['cost-control', 'Committed', true],
  ['analytics', 'Project Analytics', true],
  ['analytics', 'Smart Insights', false],
  ['reports', 'Profitability', false],
  ['overhead', 'By Project', false],
  ['landing', '', false],
])('of %s, %s is printed under the name of the project: %s', async (id, tab, isNamed) => {
  await showModule(page, id);
  if (tab) await page.locator('.module-slot:not([hidden])').getByRole('tab', { name: tab }).click();
  const project = await page.locator('[data-active-project-name]').getAttribute('data-active-project-name');
  const head = await (await openPreview()).locator('.hbk-lh-right').innerText();
  expect(project).toMatch(/\w/);
  expect(head.includes(project!)).toBe(isNamed);
  await closePreview();
});

test('an amount in a field is printed after its sign, in the place of the field', async () => {
  await showModule(page, 'accounting');
  await page.getByRole('tab', { name: 'Bank Reconciliation' }).click();
  await page.getByLabel('Statement ending balance').fill('420000');
  await page.keyboard.press('Tab');
  const field = (await openPreview()).locator('.number-input', { hasText: '420,000.00' });
  const [sign, amount] = await field.locator('span').evaluateAll(parts => parts.map(part => part.getBoundingClientRect()));
  expect(amount!.left).toBeGreaterThanOrEqual(sign!.right);
  expect(amount!.bottom).toBeCloseTo(sign!.bottom, -1);
  await closePreview();
});

test('what was typed in a form is still there after a while in another module', async () => {
  await page.clock.install();
  await showModule(page, 'landing');
  await page.clock.fastForward('20:00');
  await showModule(page, 'accounting');
  expect(await page.getByLabel('Statement ending balance').inputValue()).toBe('420,000.00');
});

test('a text that the screen cuts after two lines is whole on paper, and covers nothing', async () => {
  await callService(page, 'saveLessonLearned', { project_id: 1, category: 'Safety', description: 'Long lesson. '.repeat(60) });
  await showModule(page, 'lessons-learned');
  const text = (await openPreview()).getByText(/^Long lesson/).first();
  expect(await text.evaluate(({ scrollHeight, clientHeight }) => [clientHeight > 40, scrollHeight - clientHeight])).toEqual([true, 0]);
  await closePreview();
});
