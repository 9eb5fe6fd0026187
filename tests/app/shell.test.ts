import { mkdirSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page, WebSocketRoute } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { type RunningApplication, startApplication } from '../support/application.ts';
import { callService, settled, showModule, skipFirstUse, startSampleApplication } from '../support/sample-application.ts';

// The tables of the window are read here as the window reads them; a few of their files look at the page when loaded.
Object.assign(globalThis, { window: new EventTarget() });
const { appMenus } = await import('../../src/ui/shell/frame/menus.ts');
const { commandPaletteEntries } = await import('../../src/ui/shell/navigation/palette-entries.ts');
const { shortcutTable } = await import('../../src/ui/shell/navigation/shortcuts.ts');
const { visibleTabs } = await import('../../src/ui/shell/navigation/ribbon-tabs.ts');
const { moduleIds, moduleRegistry } = await import('../../src/ui/shell/navigation/registry.ts');

let application: RunningApplication;
let page: Page;
beforeAll(async () => {
  application = await startSampleApplication();
  page = application.page;
  await page.setViewportSize({ width: 1366, height: 768 });
});
afterAll(() => application?.close());

const dialog = (name: string | RegExp) => page.getByRole('dialog', { name });

async function shows(id: string): Promise<void> {
  const slot = page.locator(`.module-slot[data-module="${id}"]:not([hidden])`);
  await expect.poll(() => slot.innerText()).not.toMatch(/^(Loading…)?$/);
  expect(await slot.innerText()).not.toContain('Module failed to load');
}

async function opensDialog(name: string | RegExp, text?: string | RegExp): Promise<void> {
  await dialog(name).waitFor();
  if (text) await dialog(name).getByText(text).first().waitFor();
  await page.keyboard.press('Escape');
  await dialog(name).waitFor({ state: 'hidden' });
}

const tells = (text: string) => page.locator('[data-sonner-toast]', { hasText: text }).waitFor();

/** A chooser of files opens; closing it is no failure. */
async function asksWhere(): Promise<void> {
  const chooser = page.getByRole('dialog').filter({ has: page.getByRole('navigation', { name: 'Places' }) });
  await chooser.waitFor();
  await page.keyboard.press('Escape');
  await chooser.waitFor({ state: 'hidden' });
  await settled(page);
  expect(await page.locator('[data-sonner-toast][data-type=error]').allInnerTexts()).toEqual([]);
}

let maximized = false;
async function turnsMaximized(): Promise<void> {
  maximized = !maximized;
  await expect.poll(() => callService(page, 'isMaximized')).toBe(maximized);
}

async function minimises(): Promise<void> {
  const session = await page.context().newCDPSession(page);
  const state = async () => (await session.send('Browser.getWindowForTarget')).bounds.windowState;
  await expect.poll(state).toBe('minimized');
  // As a second start of the program would, this brings the window back.
  await callService(page, 'navigateTo', 'landing');
  await expect.poll(state).toBe(maximized ? 'maximized' : 'normal');
  await session.detach();
}

async function reloads(): Promise<void> {
  await page.waitForEvent('load');
  await page.getByRole('navigation', { name: 'Modules' }).waitFor();
}

/** What must follow on an entry that opens no module, by its label. An entry missing here fails its test. */
const EFFECTS: Record<string, () => Promise<unknown>> = {
  'Print Current Page': () => opensDialog('Print Preview', 'Page 1'),
  'Export to PDF': asksWhere,
  'Save as PDF': asksWhere,
  'Backup Now': () => tells('Backup created'),
  'Export Backup ZIP': asksWhere,
  'Search (Ctrl+K)': () => opensDialog('Search'),
  'Refresh App': reloads,
  'Full Screen': turnsMaximized,
  'Maximize / Restore': turnsMaximized,
  Minimize: minimises,
  'Zoom In': () => tells('Use Ctrl+= to zoom in'),
  'Zoom Out': () => tells('Use Ctrl+- to zoom out'),
  'Reset Zoom': () => tells('Use Ctrl+0 to reset zoom'),
  'System Diagnostics': () => opensDialog('System Diagnostics', 'Desktop platform'),
  EULA: () => opensDialog('End-User License Agreement', 'What you may do'),
  'Terms of Service': () => opensDialog('Terms of Service', 'Your account'),
  'Privacy Policy': () => opensDialog('Privacy Policy', 'What is kept where'),
  'Export Project (.hbkx)': asksWhere,
  'Import Project (.hbkx)': asksWhere,
  'Global search': () => opensDialog('Search'),
  'Save (in editor)': () => tells('All changes are auto-saved to database'),
  'Backup now': () => tells('Backup complete'),
  'Show this help': () => opensDialog(/Keyboard Shortcuts/, 'Global search'),
};
/** These end the program, which another test does. */
const ENDINGS = new Set(['Exit', 'Close']);

type Entry = { label: string; module?: keyof typeof moduleRegistry; run?: unknown };
const isHere = ({ label, module, run }: Entry) => Boolean(module) || (Boolean(run) && !ENDINGS.has(label));

async function follows({ label, module }: Entry, press: () => Promise<unknown>): Promise<void> {
  const effect = module ? shows(module) : EFFECTS[label]?.();
  if (!effect) throw new Error(`Nobody has said what "${label}" must do`);
  await Promise.all([effect, press()]);
}

describe('every way into the program does what it says', () => {
  beforeEach(() => showModule(page, 'vendors'));

  it.each(visibleTabs(() => true).flatMap(tab => tab.groups.flatMap(({ modules }) => modules.map(id => [tab.label, id] as const))))(
    'ribbon: %s, %s',
    async (tab, id) => {
      await page.getByRole('tab', { name: tab }).click();
      const { title, short = title } = moduleRegistry[id];
      const button = page.getByRole('tabpanel', { name: tab }).getByRole('button', { name: short.replace('\n', ' '), exact: true });
      await follows({ label: title, module: id }, () => button.click());
    },
  );

  it.each(appMenus.flatMap(menu => menu.items.filter(item => item && isHere(item)).map(item => [menu.label, item!.label, item!] as const)))(
    'menu: %s, %s',
    async (menu, label, item) => {
      await page.getByRole('menubar').getByRole('menuitem', { name: menu }).click();
      await follows(item, () => page.getByRole('menu').getByRole('menuitem', { name: label }).click());
    },
  );

  it.each([...commandPaletteEntries.modules, ...commandPaletteEntries.actions].filter(isHere).map(entry => [entry.label, entry] as const))(
    'palette: %s',
    async (label, entry) => {
      await page.keyboard.press('Control+k');
      await page.getByRole('combobox', { name: 'Search' }).fill(label);
      // "Daily Reports" also finds "Field Log (in Daily Reports)", which stands before it.
      const found = await page.getByRole('listbox', { name: 'Search results' }).getByRole('option').allInnerTexts();
      for (let above = found.findIndex(text => text.startsWith(label)); above > 0; above--) await page.keyboard.press('ArrowDown');
      await follows(entry, () => page.keyboard.press('Enter'));
    },
  );

  it.each([
    ['Save (Ctrl+S)', () => tells('Auto-saved to database')],
    ['New Project', () => shows('project-setup')],
    ['Print Current View', EFFECTS['Print Current Page']!],
    ['Project Documents', () => opensDialog(/^Project Documents — /, 'Drawings, specs, RFP')],
    ['Backup Now', () => tells('Backup created')],
    ['Refresh App', () => tells('Refreshed')],
    [/^(Maximize|Restore Down)$/, turnsMaximized],
  ])('title bar: %s', async (label, effect) => {
    await Promise.all([effect(), page.getByRole('banner').getByRole('button', { name: label, exact: true }).click()]);
  });

  it.each(shortcutTable.filter(isHere).map(row => [row.keys.join('+'), row] as const))('key: %s', async (keys, row) => {
    await follows(row, () => page.keyboard.press(keys.replace('Ctrl', 'Control')));
  });
});

describe('the window', () => {
  it('asks before what was typed is lost, and says so on Ctrl+S', async () => {
    await showModule(page, 'vendors');
    await page.getByRole('button', { name: 'Add Vendor' }).click();
    const name = page.getByRole('dialog').getByRole('textbox').first();
    await name.fill('Half typed');
    await page.keyboard.press('Control+s');
    await tells('This screen has unsaved changes');
    // Whoever types on when the question comes, and whoever looks something up, finds the field again.
    await page.keyboard.press('F5');
    await dialog('Discard your changes?').waitFor();
    await page.keyboard.press('Enter');
    await page.keyboard.press('Control+k');
    await opensDialog('Search');
    await page.keyboard.type(' Ltd.');
    expect(await name.inputValue()).toBe('Half typed Ltd.');
    await page.keyboard.press('F5');
    await Promise.all([reloads(), page.getByRole('button', { name: 'Discard changes' }).click()]);
  });

  it('shows the tab of a module that was opened from elsewhere, also in a narrow window', async () => {
    await page.setViewportSize({ width: 683, height: 768 });
    await showModule(page, 'audit-trail');
    await expect.poll(async () => (await page.getByRole('tab', { name: 'Admin', selected: true }).boundingBox())!.x).toBeLessThan(683);
    await page.setViewportSize({ width: 1366, height: 768 });
  });

  it('brings an unanswered question back when another dialog has covered it', async () => {
    await showModule(page, 'vendors');
    await page.getByRole('button', { name: 'Add Vendor' }).click();
    await page.getByRole('dialog').getByRole('textbox').first().fill('Half typed');
    await page.keyboard.press('Escape');
    await dialog('Discard your changes?').waitFor();
    await page.keyboard.press('Control+Shift+N');
    await dialog('New Project').getByRole('textbox').first().fill('Mill');
    await page.keyboard.press('Escape');
    for (let open = 2; open > 0; open--) await page.getByRole('button', { name: 'Discard changes' }).click();
    await dialog('New Project').waitFor({ state: 'hidden' });
  });

  it('keeps a module as it was left, and for as long as something typed in it is unsaved', async () => {
    await showModule(page, 'vendors');
    await page.getByRole('button', { name: 'Add Vendor' }).click();
    await page.getByRole('dialog').getByRole('textbox').first().fill('Half typed');
    const others = moduleIds.filter(id => id !== 'vendors').slice(0, 10);
    for (const id of others) await showModule(page, id);
    expect(await page.locator('.module-slot').count()).toBe(Math.min(others.length + 1, 8));
    await showModule(page, 'vendors');
    expect(await page.getByRole('dialog').getByRole('textbox').first().inputValue()).toBe('Half typed');
    await page.keyboard.press('Escape');
    await page.getByRole('button', { name: 'Discard changes' }).click();
  });

  it('keeps working, and records the error, when a module fails to load', async () => {
    await page.route(/assets\/specialty-logs/, route => route.abort());
    await page.reload();
    // The window reloads by itself once; after that the module says that it failed.
    await Promise.all([page.waitForEvent('load'), callService(page, 'navigateTo', 'specialty-logs')]);
    await page.getByRole('navigation', { name: 'Modules' }).waitFor();
    await callService(page, 'navigateTo', 'specialty-logs');
    await page.getByRole('heading', { name: 'Module failed to load' }).waitFor();
    await page.unroute(/assets\/specialty-logs/);
    expect(JSON.stringify(await callService(page, 'getErrorLog'))).toMatch(/dynamically imported module/);
    await showModule(page, 'vendors');
    await shows('vendors');
  });

  it('reports a lost connection to the service, and refetches after reconnecting', async () => {
    let broken = false;
    const lines: WebSocketRoute[] = [];
    await page.routeWebSocket(/socket/, line => {
      if (broken) return void line.close();
      line.connectToServer();
      lines.push(line);
    });
    await page.reload();
    await page.getByRole('tab', { name: 'Field' }).click();
    broken = true;
    for (const line of lines) await line.close();
    await page.getByRole('button', { name: 'Visitor Log' }).click();
    await page.locator('[data-module=visitors]').getByText('The connection to the service was lost').waitFor();
    await page.getByText('Connection lost — reconnecting…').waitFor();
    broken = false;
    await page.locator('[data-module=visitors]').getByRole('button', { name: 'Sign In Visitor' }).waitFor();
    await page.locator('[data-module=visitors] tbody tr').first().waitFor();
    expect(await page.getByText('Connection lost — reconnecting…').count()).toBe(0);
  });
});

it('shows who else has the project open in shared mode', async () => {
  const shared = await startSampleApplication({
    prepare(userData) {
      const dataRoot = join(userData, 'company');
      mkdirSync(join(dataRoot, 'locks'), { recursive: true });
      renameSync(join(userData, 'harbrook.db'), join(dataRoot, 'data.db'));
      writeFileSync(join(userData, 'local.json'), JSON.stringify({ mode: 'shared', dataRoot }));
      const now = new Date().toISOString();
      const lock = { projectId: '1', lockedBy: 'robin', machine: 'OFFICE-2', acquiredAt: now, heartbeatAt: now, pid: 1 };
      writeFileSync(join(dataRoot, 'locks', 'project-1.lock'), JSON.stringify(lock));
    },
  });
  try {
    await showModule(shared.page, 'vendors');
    await shared.page.getByText('robin on OFFICE-2 is working on this project').waitFor();
    await shared.page.getByRole('button', { name: /^Project:/ }).click();
    await shared.page.keyboard.type('condominium');
    await shared.page.keyboard.press('Enter');
    await shared.page.getByText('is working on this project').waitFor({ state: 'hidden' });
    await expect.poll(() => callService(shared.page, 'projectLock.status', 2)).toMatchObject({ data: { held: true } });
  } finally {
    await shared.close();
  }
});

it('can be worked with the keyboard alone, from the first account to the end of the program', async () => {
  const fresh = await startApplication();
  await skipFirstUse(fresh.page);
  const { keyboard } = fresh.page;
  /** Goes on with Tab until the focus is there: from the dashboard almost 60 steps, and a few more when a note fades out under the focus. */
  const tabTo = async (name: RegExp) => {
    for (let step = 0; step < 200; step++) {
      const focused = await fresh.page.evaluate(() => {
        const element = document.activeElement as HTMLInputElement | null;
        return element?.getAttribute('aria-label') || element?.labels?.[0]?.textContent || element?.textContent || '';
      });
      if (name.test(focused)) return;
      await keyboard.press('Tab');
    }
    throw new Error(`Tab never came to ${name}`);
  };
  const fill = async (name: RegExp, text: string) => {
    await tabTo(name);
    await keyboard.type(text);
  };
  try {
    await fresh.page.getByText('Create your Administrator account').waitFor();
    await fill(/^Full Name/, 'Marie Tremblay');
    await fill(/^Email/, 'marie@example.com');
    await fill(/^Password/, 'correct horse 12');
    await fill(/^(Confirm|Repeat)/, 'correct horse 12');
    await keyboard.press('Enter');
    await fresh.page.getByRole('navigation', { name: 'Modules' }).waitFor();

    await tabTo(/^Company menu/);
    await keyboard.press('Enter');
    await tabTo(/^Sign out/i);
    await keyboard.press('Enter');
    await fresh.page.getByRole('button', { name: 'Sign in', exact: true }).waitFor();
    await fill(/^Email/, 'marie@example.com');
    await fill(/^Password/, 'correct horse 12');
    await keyboard.press('Enter');
    await fresh.page.getByRole('navigation', { name: 'Modules' }).waitFor();

    for (const name of ['Harbour Depot', 'Granite Lodge']) await callService(fresh.page, 'createProject', { name, province: 'ON' });
    const choose = async (typed: string) => {
      await keyboard.press('Control+k');
      await keyboard.type(typed);
      await keyboard.press('Enter');
    };
    await tabTo(/^Select project/);
    await keyboard.press('Enter');
    await keyboard.type('Granite Lodge');
    // The projects were created behind the window's back, and reach its list a moment later.
    await fresh.page.getByText(/^1 of \d+ projects$/).waitFor();
    await keyboard.press('Enter');
    await fresh.page.getByRole('button', { name: 'Project: Granite Lodge' }).waitFor();
    await choose('Site Visitor Log');
    await fresh.page.locator('[data-module=visitors]:not([hidden])').getByText('Granite Lodge').waitFor();
    // A record that is found leads to its module.
    await choose('Harbour Depot');
    await fresh.page.locator('[data-module=project-setup]:not([hidden])').waitFor();

    await tabTo(/^File$/);
    await keyboard.press('Enter');
    await keyboard.press('End');
    const ended = new Promise(resolve => fresh.process.once('exit', resolve));
    // The window may be gone before the key is up again.
    await keyboard.press('Enter').catch(() => {});
    expect(await ended).toBe(0);
  } finally {
    await fresh.close();
  }
});
