// A progress claim of 500 lines: opening it, a key in a line, and its G703 as a PDF beside the browser alone.
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { findBrowser } from '../../src/platform/browser.ts';
import { claimTotals } from '../../src/rules/billing/claim-amounts.ts';
import { linesWork } from '../../src/rules/billing/sov-lines.ts';
import { data } from '../../tests/support/answer.ts';
import { showModule, startSampleApplication } from '../../tests/support/sample-application.ts';

const LINES = 500;
const ROUNDS = 5;
/**
 * Ten digits, because the time in `typeInLine` is divided by their number: 80 ms of work for the
 * whole string comes out as 8 ms a key.
 */
const KEYS = '1234512345';

const application = await startSampleApplication({
  async fill({ api }) {
    const { id: project_id } = await data(
      api.createProject({ name: 'Regional Hospital, Tower B', province: 'ON', contract_value: 60_000_000 }),
    );
    const rows = Array.from({ length: LINES }, (_, index) => ({
      scope: 'Drywall',
      description: `Level ${index % 20}, zone ${index}: partitions and ceilings`,
      scheduled_value: 120_000,
      prev_billed: 30_000,
      this_period: 1000 + index * 1.37,
    }));
    // The totals are worked out from the same rows that are saved as the schedule, so the claim
    // agrees with its lines.
    const { gross, tax, holdback, net } = claimTotals(linesWork(rows), 10, { province: 'ON', isUS: false });
    const amounts = { gross_amount: gross, tax_amount: tax, holdback_amount: holdback, net_amount: net };
    await data(api.saveSOV({ project_id, rows }));
    await data(api.saveProgressClaim({ project_id, claim_number: 1, status: 'submitted', ...amounts }));
  },
});
const { page } = application;
const button = (name: string) => page.getByRole('button', { name, exact: true });

/** Other programs on the machine only add to a time, so the best round counts. */
async function bestOf(measure: (round: number) => Promise<number>): Promise<number> {
  const times: number[] = [];
  // The rounds run one after the other, and each is told its number: `savePdf` needs it for a new
  // file name.
  for (let round = 0; round < ROUNDS; round++) times.push(await measure(round));
  return Math.min(...times);
}

/** From the click until the first frame that shows lines has been drawn. */
const open = () =>
  button('Edit').evaluate(async (edit: HTMLElement) => {
    const start = performance.now();
    edit.click();
    while (!document.querySelector('input[aria-label="This Period"]')) await new Promise(requestAnimationFrame);
    // The loop ends inside a frame callback, before that frame is painted. The next callback comes
    // after the paint, so one more frame is awaited.
    await new Promise(requestAnimationFrame);
    return performance.now() - start;
  });

async function typeInLine(): Promise<number> {
  const session = await page.context().newCDPSession(page);
  // With `threadTicks` the durations count processor time, so the 40 ms pauses between the keys
  // are not measured. `TaskDuration` comes in seconds, hence the factor of 1000.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const processorTime = async () =>
    (await session.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
  const netDue = () => page.locator('.amounts .net').innerText();
  return bestOf(async () => {
    await page.getByLabel('This Period').nth(3).fill('');
    // The elements are evaluated from left to right: the net amount is read first, so that reading
    // it is not part of the measured time. The field is already empty here, so the digits have to
    // change the total.
    const [before, start] = [await netDue(), await processorTime()];
    await page.keyboard.type(KEYS, { delay: 40 });
    const time = ((await processorTime()) - start) / KEYS.length;
    if ((await netDue()) === before) throw new Error('The totals did not follow the keys');
    return time;
  });
}

/** From the answer to the file dialog until the file is there. */
async function savePdf(round: number): Promise<number> {
  // Each round needs a name of its own, as the wait below ends as soon as the file exists. A file
  // left by an earlier round would end it at once.
  const file = join(application.userData, `g703-${round}.pdf`);
  await button('Save PDF').click();
  await page
    .getByRole('dialog')
    .getByLabel('File name')
    .evaluate(async (field: HTMLInputElement) => {
      // The path is filled in only once the dialog has put its own value in the field, so that a
      // late value cannot replace it.
      while (!field.value) await new Promise(requestAnimationFrame);
    });
  await page.getByLabel('File name').fill(file);
  await button('Save').evaluate((save: HTMLElement) => save.click());
  const start = performance.now();
  while (!existsSync(file)) await new Promise(resolve => setTimeout(resolve, 2));
  return performance.now() - start;
}

async function browserAlone(html: string): Promise<number> {
  // Starting the browser and opening the tab stay outside the clock, so only the layout of the
  // same HTML and its printing are compared.
  const browser = await chromium.launch({ executablePath: findBrowser() });
  const tab = await browser.newPage();
  const time = await bestOf(async () => {
    const start = performance.now();
    await tab.setContent(html);
    await tab.pdf({ preferCSSPageSize: true, printBackground: true });
    return performance.now() - start;
  });
  await browser.close();
  return time;
}

try {
  await showModule(page, 'ar');
  const opening = await bestOf(async () => {
    const time = await open();
    await button('Cancel').click();
    return time;
  });

  await button('Print').last().click();
  const asked = performance.now();
  await button('G702/G703').click();
  await page.getByText('Page 1 of').waitFor();
  const preview = performance.now() - asked;
  const html = (await page.locator('.print-preview iframe').getAttribute('srcdoc'))!;
  if (!html.includes(`zone ${LINES - 1}:`)) throw new Error('The G703 does not hold every line');
  const pdf = await bestOf(savePdf);
  const alone = await browserAlone(html);
  await page.keyboard.press('Escape');

  // `typeInLine` types into an open claim, so the claim is opened again after the preview has been
  // closed.
  await open();
  const figures: [name: string, value: number, limit?: number][] = [
    [`Opening a claim of ${LINES} lines`, opening, 300],
    ['A key in a line, with the new totals (processor time)', await typeInLine(), 16],
    ['Its G702/G703 in the print preview', preview],
    [`Its G702/G703 as a PDF (the browser alone: ${alone.toFixed()} ms)`, pdf, alone * 1.3],
  ];
  // A figure without a limit gets NaN, which is falsy and smaller than nothing: no limit is
  // printed and the exit code stays as it is. For the PDF, 400 ms in the browser alone allow 520
  // ms.
  for (const [name, value, limit = Number.NaN] of figures) {
    console.log(`${name}: ${value.toFixed(1)} ms${limit ? ` (at most ${limit.toFixed()})` : ''}${value > limit ? ' — TOO MUCH' : ''}`);
    if (value > limit) process.exitCode = 1;
  }
} finally {
  await application.close();
}
