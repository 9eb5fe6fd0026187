// Every report in a company of 200 projects and a million rows, in a real browser, while a second window keeps asking.
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { chromium, type Page } from 'playwright-core';
import Socket from 'ws';
import { findBrowser } from '../../src/platform/browser.ts';
import { withPaperFont } from '../../src/service/printing/printable-html.ts';
import { fillLargeCompany } from '../../tests/support/large-company.ts';
import { callService, settled, showModule, startSampleApplication } from '../../tests/support/sample-application.ts';
import { median, report, timed } from '../measure.ts';

const ONE_PROJECT = 500;
const PORTFOLIO = 1500;
const LONGEST_WAIT = 100;
const PDF_OVERHEAD = 1.3;
const ROUNDS = 3;
/** More, since the first also starts the browser that prints. */
const PDF_ROUNDS = 7;

async function until(what: string, isThere: () => boolean | Promise<boolean>): Promise<void> {
  const deadline = Date.now() + 30_000;
  while (!(await isThere())) {
    if (Date.now() > deadline) throw new Error(`${what} did not appear`);
    await setTimeout(2);
  }
}

const application = await startSampleApplication({ fill: () => console.log(`${fillLargeCompany().rows} rows`) });
const { page } = application;
const screen = page.locator('.module-slot:not([hidden])');

let longestWait = 0;

function takeLongestWait(): number {
  const wait = longestWait;
  longestWait = 0;
  return wait;
}

/** Stands for another window: asks the service again and again, and keeps the longest wait. */
async function openOtherWindow(): Promise<Socket> {
  const { port } = (await (await page.reload())!.serverAddr())!;
  const { host, origin, search } = new URL(page.url());
  const cookie = (await page.context().cookies()).map(({ name, value }) => `${name}=${value}`).join('; ');
  const socket = new Socket(`ws://127.0.0.1:${port}/socket${search}`, { headers: { host, origin, cookie } });
  let sent = 0;
  const ask = () => {
    sent = performance.now();
    socket.send('[1,"getVersion",[]]');
  };
  socket.on('open', ask).on('message', message => {
    if (!String(message).startsWith('[1,')) return;
    longestWait = Math.max(longestWait, performance.now() - sent);
    void setTimeout(5).then(ask);
  });
  await once(socket, 'message');
  return socket;
}

const drawn = (selector: string, text = '') =>
  page.waitForFunction(
    wanted =>
      [...document.querySelectorAll(`.module-slot:not([hidden]) ${wanted.selector}`)].some(found =>
        found.textContent.includes(wanted.text),
      ),
    { selector, text },
  );

const PORTFOLIO_CHART = '[aria-label="Contract less budget"] svg';

/**
 * From opening the module in a window that has read nothing yet until the report is drawn. The later tabs of analytics are
 * timed from the drawn portfolio, which reads nothing of theirs.
 */
async function measureTab(module: string, tab: string, limit: number, selector: string, text?: string): Promise<void> {
  const [times, waits]: number[][] = [[], []];
  for (let round = 0; round < ROUNDS; round++) {
    await showModule(page, 'directory');
    await page.reload();
    await page.getByRole('navigation', { name: 'Modules' }).waitFor();
    const startsOnPortfolio = module === 'analytics' && selector !== PORTFOLIO_CHART;
    await showModule(page, startsOnPortfolio ? module : 'directory');
    if (startsOnPortfolio) await drawn(PORTFOLIO_CHART);
    await settled(page);
    await setTimeout(500);
    takeLongestWait();
    times.push(
      await timed(async () => {
        await callService(page, 'navigateTo', module);
        const button = await page.waitForFunction(
          name => [...document.querySelectorAll<HTMLElement>('[role=tab]')].find(found => found.textContent.includes(name)),
          tab,
        );
        await button.evaluate(found => found?.click());
        await drawn(selector, text);
      }),
    );
    waits.push(takeLongestWait());
  }
  report(tab, median(times), limit);
  report('  longest wait of another window', median(waits), LONGEST_WAIT);
}

/** Runs in the window: from the click until the document is sent to the service. */
const buildDeepDive = (button: HTMLElement) =>
  new Promise<{ building: number; html: string }>(resolve => {
    const { send } = WebSocket.prototype;
    const started = performance.now();
    WebSocket.prototype.send = function (message) {
      send.call(this, message);
      if (!String(message).includes('"htmlToPDF"')) return;
      WebSocket.prototype.send = send;
      resolve({ building: performance.now() - started, html: JSON.parse(String(message))[2][0].html });
    };
    button.click();
  });

/** The time that the user spends in the save dialog is left out. */
async function measureDeepDive(bare: Page): Promise<void> {
  const [whole, reading, alone, waits]: number[][] = [[], [], [], []];
  for (let round = 0; round < PDF_ROUNDS; round++) {
    const file = join(application.userData, `deep-dive-${round}.pdf`);
    takeLongestWait();
    const { building, html } = await screen.getByText('Project Deep-Dive PDF').evaluate(buildDeepDive);
    const name = page.getByLabel('File name');
    // The dialog puts its proposal in a moment after it opens, over whatever was typed.
    await until('The proposed file name', async () => (await name.inputValue()).endsWith('.pdf'));
    await settled(page);
    await name.fill(file);
    const saving = await timed(async () => {
      await page.keyboard.press('Enter');
      await until('The saved PDF', () => existsSync(file));
    });
    whole.push(building + saving);
    waits.push(takeLongestWait());
    await settled(page);
    const withFont = withPaperFont(html);
    alone.push(
      await timed(() => bare.setContent(withFont).then(() => bare.pdf({ preferCSSPageSize: true, printBackground: true, tagged: true }))),
    );
    reading.push(await page.evaluate(timeReading));
  }
  console.log(`Reading ${median(reading).toFixed(0)} ms, the browser alone ${median(alone).toFixed(0)} ms`);
  report('Deep dive as PDF', median(whole), PDF_OVERHEAD * median(alone) + median(reading));
  report('  longest wait of another window', median(waits), LONGEST_WAIT);
}

/** Runs in the window: the report's records, from the question until the answer is parsed. */
const timeReading = () =>
  new Promise<number>(resolve => {
    const socket = new WebSocket(`ws://${location.host}/socket${location.search}`);
    const started = performance.now();
    socket.onopen = () => socket.send('[1,"getProjectReportBundle",[1,{"sumsOnly":true}]]');
    socket.onmessage = ({ data }) => {
      if (JSON.parse(data)[0] !== 1) return;
      resolve(performance.now() - started);
      socket.close();
    };
  });

const browser = await chromium.launch({ executablePath: findBrowser() });
try {
  const otherWindow = await openOtherWindow();
  await measureTab('reports', 'Job Cost', ONE_PROJECT, 'tfoot', 'burned');
  await measureTab('reports', 'WIP', ONE_PROJECT, '.figure', 'Backlog');
  await measureTab('reports', 'Cash Flow', ONE_PROJECT, '.figure', 'Costs Paid');
  await measureTab('reports', 'Profitability', PORTFOLIO, '.figure', 'avg margin');
  await measureTab('reports', 'Bid Results', PORTFOLIO, '.figure', 'Win rate');
  await measureTab('analytics', 'Portfolio Overview', PORTFOLIO, PORTFOLIO_CHART);
  await measureTab('analytics', 'Project Analytics', ONE_PROJECT, '[aria-label="Percent complete"] svg');
  await measureTab('analytics', 'Smart Insights', PORTFOLIO, '.variance-item');
  await measureDeepDive(await browser.newPage());
  otherWindow.close();
} finally {
  await browser.close();
  await application.close();
}
