import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { todayIso } from '../../src/rules/values/dates.ts';
import { isPlainRecord, mapMembers, unpacked } from '../../src/rules/values/packed-rows.ts';
import { database } from '../../src/service/core/database.ts';
import { type RunningApplication, removeUserData, startApplication } from './application.ts';
import { fillEveryTable } from './every-table.ts';
import { FIRST_USE_DONE } from './sample/settings.ts';
import { startService, type TestService } from './service.ts';

export interface SampleOptions {
  /** Fills the company. Without it, every table gets rows. */
  fill?(service: TestService): unknown;
  /** Rows per table. */
  rows?: number;
  /** The project that is selected. */
  project?: number;
  /** Lets the daily briefing open automatically. */
  briefing?: true;
  /** The welcome wizard and the prompts of a new installation come up, which would cover every screen. */
  firstUse?: true;
  /** Called with the folder of the finished company, before the program starts on it. */
  prepare?(userData: string): void;
  /** Called with the window before it loads the application, for what only the running program can store. */
  beforeLoad?(page: Page): Promise<unknown>;
}

/** The built program on a company with records everywhere, an administrator signed in and the first project selected. */
export async function startSampleApplication(options: SampleOptions = {}): Promise<RunningApplication> {
  const userData = mkdtempSync(join(tmpdir(), 'hbk-sample-'));
  const service = await startService({ userData });
  if (options.fill) await options.fill(service);
  else fillEveryTable(database(), options);
  if (!options.firstUse) await service.api.saveSettings(FIRST_USE_DONE);
  const { token } = service.window.connection;
  service.close();
  options.prepare?.(userData);

  const application = await startApplication({ userData });
  const { page } = application;
  // On its way to the sign-in screen the page removes the stored session, also one that was put there meanwhile.
  await page.locator('input[type=password]').first().waitFor();
  await page.evaluate(
    kept => {
      for (const [key, value] of Object.entries(kept)) localStorage.setItem(key, value);
    },
    {
      hbk_session_token: String(token),
      'hbk:last-project-id': String(options.project ?? 1),
      'hbk:briefing-shown-on': options.briefing ? '' : todayIso(),
    },
  );
  await options.beforeLoad?.(page);
  await page.reload();
  await page.getByRole('navigation', { name: 'Modules' }).waitFor();
  return {
    ...application,
    async close() {
      await application.close();
      await removeUserData(userData);
    },
  };
}

/** Calls an operation from the window, over a separate socket. */
export async function callService<Answer>(page: Page, method: string, ...args: unknown[]): Promise<Answer> {
  const answer = await page.evaluate(
    call =>
      new Promise<Answer>((resolve, reject) => {
        const socket = new WebSocket(`ws://${location.host}/socket${location.search}`);
        socket.onopen = () => socket.send(JSON.stringify([1, ...call]));
        socket.onmessage = event => {
          const [number, answer, refusal] = JSON.parse(event.data as string);
          if (number !== 1) return;
          socket.close();
          if (refusal) reject(new Error(refusal));
          else resolve(answer);
        };
      }),
    [method, args] as const,
  );
  return isPlainRecord(answer) ? (mapMembers(answer, unpacked) as Answer) : answer;
}

/** Shows a module, whether or not the ribbon has it. */
export async function showModule(page: Page, id: string): Promise<void> {
  await callService(page, 'navigateTo', id);
  await page.locator(`.module-slot[data-module="${id}"]:not([hidden])`).waitFor();
}

/** Waits until what the window has asked of the service so far is answered and drawn. For checks that something does not happen. */
export async function settled(page: Page): Promise<void> {
  // Twice: an answer may lead to further reads.
  for (let round = 0; round < 2; round++) {
    await callService(page, 'getVersion');
    await page.evaluate(() => new Promise(drawn => requestAnimationFrame(() => requestAnimationFrame(drawn))));
  }
}

/** For a program started on an empty folder: keeps the wizard and the prompts away. Call it before the first account is made. */
export const skipFirstUse = (page: Page): Promise<unknown> => callService(page, 'saveSettings', FIRST_USE_DONE);

/** Reloads the window as a new user of this role. */
export async function signInAs(page: Page, roleName: string): Promise<void> {
  const token = await page.evaluate(() => {
    sessionStorage['admin'] ??= localStorage.getItem('hbk_session_token');
    localStorage.setItem('hbk_session_token', sessionStorage['admin']);
    return sessionStorage['admin'] as string;
  });
  await page.reload();
  await page.getByRole('navigation', { name: 'Modules' }).waitFor();
  const { data } = await callService<{ data: { roles: { id: number; name: string }[] } }>(page, 'localAuth.listRoles', token);
  const role_id = data.roles.find(role => role.name === roleName)!.id;
  const login = { username: roleName, password: 'Only-4-testing' };
  await callService(page, 'localAuth.createUser', { token, ...login, display_name: roleName, email: `${roleName}@example.com`, role_id });
  const session = await callService<{ data: { session: { token: string } } }>(page, 'localAuth.login', login);
  await page.evaluate(token => localStorage.setItem('hbk_session_token', token), session.data.session.token);
  await page.reload();
  await page.getByRole('navigation', { name: 'Modules' }).waitFor();
}
