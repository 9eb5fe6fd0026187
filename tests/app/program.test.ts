import { mkdtempSync, readdirSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import { removeUserData, startApplication } from '../support/application.ts';
import { callService, settled, signInAs, startSampleApplication } from '../support/sample-application.ts';

test('a program killed in the middle of writes loses no acknowledged write', async () => {
  const { page, userData, process: program, close } = await startApplication({ userData: mkdtempSync(join(tmpdir(), 'hbk-program-')) });
  const answered: number[] = [];
  await page.exposeFunction('answered', (ids: number[]) => void answered.push(...ids));
  await page
    .evaluate(() => {
      const line = new WebSocket(`ws://${location.host}/socket${location.search}`);
      const told: number[] = [];
      let count = 0;
      const save = () => line.send(JSON.stringify([++count, 'savePermit', [{ project_id: 1, type: 'Building', notes: `${count}` }]]));
      line.onopen = () => Array.from({ length: 2 }, save);
      line.onmessage = event => {
        const [number, answer] = JSON.parse(event.data as string);
        if (number === 0) return;
        told.push(answer.data.id);
        setTimeout(save);
      };
      setInterval(() => (window as unknown as { answered(ids: number[]): void }).answered(told.splice(0)), 20);
    })
    .catch(() => {});
  await expect.poll(() => answered.length).toBeGreaterThan(300);
  program.kill('SIGKILL');
  await close();

  const database = new Database(join(userData, 'harbrook.db'));
  const kept = new Set(database.prepare('select id from permits').pluck().all());
  expect(answered.filter(id => !kept.has(id))).toEqual([]);
  expect(database.pragma('integrity_check', { simple: true })).toBe('ok');
  database.close();
  await removeUserData(userData);
});

test('a window with unsaved work asks before it closes, and the program ends with its last window', async () => {
  const { page, userData, process: program, close } = await startApplication({ userData: mkdtempSync(join(tmpdir(), 'hbk-program-')) });
  const ended = new Promise(resolve => program.once('exit', resolve));
  // Left to the program: by itself, the test's browser driver would let the window go.
  page.on('dialog', () => {});
  // Until the page has drawn something, the question comes in a window of its own.
  await page.locator('input[type=password]').first().click();
  await callService(page, 'setUnsavedChanges', true);
  const question = page.getByText('You have unsaved changes. Close anyway?');
  await page.close({ runBeforeUnload: true });
  await question.waitFor();
  await page.getByRole('button', { name: 'Cancel' }).click();
  await question.waitFor({ state: 'hidden' });
  // Until the service has the answer, the question counts as open, and is not asked again.
  await settled(page);

  await page.close({ runBeforeUnload: true });
  const discard = page.getByRole('button', { name: 'Discard & Close' });
  await discard.waitFor();
  // The window can be gone before the click is reported as done.
  await discard.click().catch(() => {});
  expect(await ended).toBe(0);
  expect(JSON.parse(readFileSync(join(userData, 'window-state.json'), 'utf8'))).toMatchObject({
    isMaximized: false,
    width: expect.any(Number),
  });
  await close();
  await removeUserData(userData);
});

test('a crashed page is reloaded, and the crash is recorded', async () => {
  const { page, userData, close } = await startApplication();
  const crasher = await page.context().newCDPSession(page);
  const question = page.context().waitForEvent('page');
  crasher.send('Page.crash').catch(() => {});
  const shown = await question;
  await shown.getByText('The application interface stopped responding.').waitFor();
  expect(readdirSync(join(userData, 'crashes'))).toHaveLength(1);
  const again = page.context().waitForEvent('request', { predicate: request => new URL(request.url()).pathname === '/' });
  // The question can be gone before the click is reported as done.
  await shown
    .getByRole('button', { name: 'Reload' })
    .click()
    .catch(() => {});
  await again;
  await close();
});

test('a page that hangs is logged, and so is its recovery', async () => {
  const { page, userData, close } = await startApplication();
  const lines = () => readFileSync(join(userData, 'logs', 'main.log'), 'utf8').match(/unresponsive|responsive again/g);
  await page.evaluate('for (const end = Date.now() + 8000; Date.now() < end; );');
  await expect.poll(lines).toEqual(['unresponsive', 'responsive again']);
  await close();
});

test('the takeoff window maximises and closes itself, leaves the main window alone, and shows nothing to a role without drawings', async () => {
  const { page, close } = await startSampleApplication();
  try {
    const opened = page.context().waitForEvent('page');
    await callService(page, 'openTakeoffWindow', { title: 'Level 2' });
    const popOut = await opened;
    await popOut.getByText('Level 2 — Takeoff').waitFor();
    const session = await page.context().newCDPSession(popOut);
    const state = async () => (await session.send('Browser.getWindowForTarget')).bounds.windowState;
    for (const expected of ['maximized', 'normal']) {
      await popOut.getByRole('button', { name: /Maximi|Restore/ }).click();
      await expect.poll(state).toBe(expected);
      expect(await callService(page, 'isMaximized')).toBe(false);
    }
    await signInAs(page, 'accountant');
    await popOut.getByText('Module access restricted').waitFor();
    await Promise.all([popOut.waitForEvent('close'), popOut.getByRole('button', { name: 'Close' }).first().dispatchEvent('click')]);
    expect(page.isClosed()).toBe(false);
  } finally {
    await close();
  }
});
