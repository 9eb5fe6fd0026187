import { mkdirSync, mkdtempSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findBrowser } from '../../src/platform/browser.ts';
import { type OwnDesktop, startDesktop } from '../../src/platform/start.ts';
import { userFolders } from '../../src/platform/user-folders.ts';
import { removeUserData } from '../support/application.ts';
import { pdfPages } from '../support/pdf.ts';

const userData = mkdtempSync(join(tmpdir(), 'hbk-windows-'));
const addresses: [string, string][] = [];
let desktop: OwnDesktop;
let driver: Browser;
let page: Page;

beforeAll(async () => {
  const pages = join(userData, 'pages');
  mkdirSync(pages);
  writeFileSync(
    join(pages, 'index.html'),
    `<title>Main</title><input><a href="#part">part</a><a href="https://example.com/here">here</a>
     <a href="https://example.com/new" target="_blank">new</a><a href="mailto:site@example.com">mail</a><a href="/other.html">other</a>`,
  );
  // Left by a crash, before the computer was renamed.
  mkdirSync(join(userData, 'browser'));
  symlinkSync('former-name-4711', join(userData, 'browser', 'SingletonLock'));
  desktop = await startDesktop({
    browser: findBrowser()!,
    folders: { ...userFolders(), userData, resources: userData },
    staticFolders: [['/', pages]],
    icon: '',
    headers: () => ({}),
    headless: { open: true },
    keychain: false,
    locked: true,
    permissions: [],
    onCall: () => 'null',
    onClosed: () => {},
    onQuit: async () => {},
  });
  const events = { address: (address: string, where: string) => void addresses.push([address, where]) };
  desktop.setMainWindow(await desktop.openWindow({ path: '/', events }));
  const [port] = readFileSync(join(userData, 'browser', 'DevToolsActivePort'), 'utf8').split('\n');
  driver = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  page = driver.contexts()[0]!.pages()[0]!;
});
afterAll(async () => {
  await driver.close();
  await desktop.close();
  await removeUserData(userData);
});

test('a page can neither navigate nor open windows, and the attempt is reported', async () => {
  const home = page.url();
  const cases: [string, () => Promise<unknown>, [string, string] | undefined][] = [
    ['within the page', () => page.click('text=part'), undefined],
    ['a link', () => page.click('text=here'), ['https://example.com/here', 'here']],
    ['a link to a new window', () => page.click('text=new'), ['https://example.com/new', 'new window']],
    ['a link pressed with Ctrl', () => page.click('text=here', { modifiers: ['Control'] }), ['https://example.com/here', 'new window']],
    ['a message', () => page.click('text=mail'), ['mailto:site@example.com', 'here']],
    ['another file of ours', () => page.click('text=other'), [`${new URL('/other.html', home)}`, 'here']],
    ['a script', () => page.evaluate(() => void window.open('https://example.com/script')), ['https://example.com/script', 'new window']],
  ];
  for (const [name, act, heard] of cases) {
    addresses.length = 0;
    await act();
    if (heard) await expect.poll(() => [name, ...addresses]).toEqual([name, heard]);
  }
  expect(page.url()).toBe(`${home}#part`);
  expect(desktop.windows()).toHaveLength(1);
});

test('windows opened together are told apart, also when one waits for another', async () => {
  const first = desktop.openWindow({ path: '/' });
  const opened = await Promise.all([first, desktop.openWindow({ path: '/', after: first }), desktop.openWindow({ path: '/' })]);
  const shown = () =>
    page
      .context()
      .pages()
      .map(one => new URL(one.url()).searchParams.get('window'));
  await expect.poll(() => new Set(shown())).toEqual(new Set(desktop.windows().map(({ id }) => id)));
  for (const window of opened) await window.close();
  await expect.poll(() => desktop.windows()).toHaveLength(1);
});

test('a printed document is isolated from our storage and our service', async () => {
  const opened = page.context().waitForEvent('page');
  await desktop.showDocument({ html: '<title>Invoice 12</title><script>document.title = isSecureContext + origin</script>' });
  const document = await opened;
  await expect.poll(() => document.title()).toMatch(/null$/);
  await expect(document.evaluate(() => localStorage.length)).rejects.toThrow('sandboxed');
  const refused = document.evaluate(
    () => new Promise(resolve => Object.assign(new WebSocket('ws://localhost/socket'), { onerror: () => resolve(true) })),
  );
  expect(await refused).toBe(true);
  const stopped = document.waitForEvent('requestfailed');
  await document.evaluate(() => void location.assign('http://localhost:8099/'));
  expect((await stopped).failure()?.errorText).toBe('net::ERR_ABORTED');
  expect(await document.title()).toMatch(/null$/);
  await document.close();
});

test('a document becomes a PDF of the size that was asked for', async () => {
  const sizeOf = async (html: string, options: object) =>
    /MediaBox \[0 0 ([\d.]+) ([\d.]+)\]/
      .exec(Buffer.from(await desktop.pdf(html, options)).toString('latin1'))!
      .slice(1)
      .map(Number)
      .map(Math.round);
  const legal = '<style>@page { size: legal }</style>';
  expect(await sizeOf('<p>Claim</p>', {})).toEqual([612, 792]);
  expect(await sizeOf('<p>Claim</p>', { pageSize: 'A4', landscape: true })).toEqual([842, 596]);
  expect(await sizeOf(legal, { preferPageSize: true })).toEqual([612, 1008]);
  expect(await sizeOf(legal, {})).toEqual([612, 792]);
});

test('a document that navigates away is still the one that is printed', async () => {
  const pdf = await desktop.pdf('<p>Claim 7</p><meta http-equiv="refresh" content="0;url=http://localhost:8099/"><script></script>', {
    settle: 300,
  });
  expect(await pdfPages(pdf)).toEqual(['Claim 7']);
});
