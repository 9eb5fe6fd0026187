import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';

export interface RunningApplication {
  /** The main window's page. */
  page: Page;
  userData: string;
  /** What the program has written so far. */
  output(): string;
  process: ChildProcess;
  /** Quits as a user would, and removes the user-data folder when it was made for this run. */
  close(): Promise<void>;
}

/** Generous, because other tests keep the machine busy. */
const UI_TIMEOUT = 60_000;

/** Stands in for the weather and address services: nothing listens on this port, and no test leaves the computer. */
export const NO_SERVER = 'http://127.0.0.1:9';

/** The browser that showed the program may write into its folder for a moment more. */
export async function removeUserData(folder: string): Promise<void> {
  for (let tries = 50; ; tries--) {
    try {
      return rmSync(folder, { recursive: true, force: true });
    } catch (error) {
      if (tries === 0) throw error;
      await new Promise(resolve => setTimeout(resolve, 200));
    }
  }
}

const portFile = (userData: string) => join(userData, 'browser', 'DevToolsActivePort');

/** Connects a browser driver to the instance that uses this user-data folder. */
export const connect = (userData: string): Promise<Browser> =>
  chromium.connectOverCDP(`http://127.0.0.1:${readFileSync(portFile(userData), 'utf8').split('\n')[0]}`);

/** Builds the program if needed and starts it headless with its own user-data folder. */
export async function startApplication(options: { userData?: string; arguments?: string[] } = {}): Promise<RunningApplication> {
  const userData = options.userData ?? mkdtempSync(join(tmpdir(), 'hbk-app-'));
  rmSync(portFile(userData), { force: true });
  let output = '';
  const child = spawn(process.execPath, ['scripts/start.mjs', '--headless', ...(options.arguments ?? [])], {
    env: { TESSALINE_OUTSIDE_URL: NO_SERVER, ...process.env, HBKS_USERDATA_OVERRIDE: userData, NODE_ENV: 'test' },
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
  });
  const ended = new Promise<void>(resolve => child.once('exit', () => resolve()));
  await new Promise<void>((resolve, reject) => {
    const collect = (data: Buffer) => {
      output += data;
      if (output.includes('main window ready-to-show')) resolve();
    };
    child.stdout!.on('data', collect);
    child.stderr!.on('data', collect);
    void ended.then(() => reject(new Error(`The program ended before its window was there:\n${output}`)));
  });
  const browser = await connect(userData);
  const page = browser
    .contexts()[0]!
    .pages()
    .find(candidate => new URL(candidate.url()).pathname === '/')!;
  page.context().setDefaultTimeout(UI_TIMEOUT);
  return {
    page,
    userData,
    process: child,
    output: () => output,
    async close() {
      await browser.close().catch(() => {});
      child.kill('SIGTERM');
      await ended;
      if (!options.userData) await removeUserData(userData);
    },
  };
}
