import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { launchRequest } from '../../src/host/launch-arguments.ts';
import { openExternal } from '../../src/host/links.ts';
import { pinUserDataFolder } from '../../src/host/user-data.ts';
import { defaultWindowSize, restoredGeometry } from '../../src/host/window-state.ts';
import type { Bounds, Desktop } from '../../src/platform/desktop.ts';
import { protectedStorage } from '../../src/platform/protection.ts';
import { acquireInstanceLock, releaseInstance } from '../../src/platform/single-instance.ts';

let root: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'hbk-host-'));
  vi.stubEnv('APPDATA', root);
  vi.stubEnv('HBKS_USERDATA_OVERRIDE', '');
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(root, { recursive: true, force: true });
});

const area = (x: number, width: number, height: number): Bounds => ({ x, y: 0, width, height });
const office = area(0, 1920, 1040);
const beside = area(-1280, 1280, 984);

test('the main window opens where it was, as far as the screens still show it', () => {
  expect(defaultWindowSize(office)).toEqual({ width: 1600, height: 950 });
  expect(defaultWindowSize(area(0, 1366, 728))).toEqual({ width: 1257, height: 670 });
  const cases: [string, object | undefined, Bounds[], Partial<Bounds>][] = [
    ['first start', undefined, [office], { x: 160, y: 45, width: 1600, height: 950 }],
    ['no number', { width: 'wide', height: 500 }, [office], { width: 1600, height: 950 }],
    ['too small', { x: 10, y: 10, width: 300, height: 200 }, [office], { x: 10, y: 10, width: 640, height: 480 }],
    ['too large for its screen', { x: -1280, y: 0, width: 1900, height: 1000 }, [office, beside], { x: -1280, width: 1280, height: 984 }],
    ['its screen is gone', { x: -1200, y: 50, width: 1000, height: 700 }, [office], { x: 460, y: 170, width: 1000, height: 700 }],
    ['30 pixels left on the screen', { x: -970, y: 0, width: 1000, height: 700 }, [office], { x: 460 }],
    ['41 pixels left on the screen', { x: -959, y: 0, width: 1000, height: 700 }, [office], { x: -959 }],
    ['8 pixels above', { x: 0, y: -8, width: 1000, height: 700 }, [office], { y: -8 }],
    ['9 pixels above', { x: 0, y: -9, width: 1000, height: 700 }, [office], { y: 170 }],
  ];
  for (const [name, saved, areas, bounds] of cases)
    expect({ name, ...restoredGeometry(saved, areas).bounds }).toMatchObject({ name, ...bounds });
  expect(restoredGeometry({ width: 900, height: 700, isMaximized: true }, [office]).maximized).toBe(true);
});

test('launch arguments name what the window shows first', () => {
  const cases: [unknown, unknown][] = [
    [['--open-project=12'], ['app:open-project', 12]],
    [
      ['--open-project=5', '--new-project'],
      ['app:open-project', 5],
    ],
    [['--new-project'], ['app:navigate', 'project-setup']],
    [['--open-project=abc', '--new-project'], undefined],
    [['--open-project=0'], undefined],
    [['--open-project=-3'], undefined],
    [[], undefined],
    ['--new-project', undefined],
  ];
  for (const [given, request] of cases) expect([given, launchRequest(given)]).toEqual([given, request]);
});

test('a link opens outside only when it starts nothing but a browser, a message or a call', async () => {
  const opened: string[] = [];
  const desktop = { openAddress: async (address: string) => void opened.push(address) } as unknown as Desktop;
  const fine = ['https://example.com/a?b=1', 'mailto:site@example.com?subject=Rebar%20order', 'tel:+14165550100'];
  for (const link of fine) expect(await openExternal(desktop, link)).toEqual({ ok: true });
  expect(opened).toEqual(fine);
  const refused: [unknown, string][] = [
    ['  ', 'url required'],
    ['not a link', 'Invalid URL: '],
    ['file:///etc/passwd', 'Invalid URL: Protocol not permitted: file:'],
    ['mailto:a@example.com?subject=x%0Abcc:b@example.com', 'Invalid URL: Illegal control character in mailto URL'],
  ];
  for (const [link, text] of refused) await expect(openExternal(desktop, link)).rejects.toThrow(text);
  expect(opened).toEqual(fine);
});

function oldVersion(name: string, database: string, changed: number): string {
  const folder = join(root, name);
  mkdirSync(join(folder, 'GPUCache'), { recursive: true });
  mkdirSync(join(folder, 'library'));
  writeFileSync(join(folder, 'harbrook.db'), database);
  writeFileSync(join(folder, 'harbrook.db-wal'), `${database} journal`);
  writeFileSync(join(folder, 'library', 'logo.png'), 'logo');
  utimesSync(join(folder, 'harbrook.db'), changed, changed);
  return folder;
}

test('the data of the last used version is copied once, and the original is kept', () => {
  oldVersion('HBKS Estimator', 'older', 1000);
  const source = oldVersion('harbrook-desktop', 'newer', 2000);
  oldVersion('harbrook-empty', '', 3000);
  const { path } = pinUserDataFolder();
  expect(path).toBe(join(root, 'harbrook-suite'));
  expect(readdirSync(path).sort()).toEqual(['.migrated-from', 'harbrook.db', 'harbrook.db-wal', 'library']);
  expect(readFileSync(join(path, 'harbrook.db'), 'utf8')).toBe('newer');
  expect(readFileSync(join(path, '.migrated-from'), 'utf8')).toMatch(new RegExp(`^${source}\nmigrated at .*Z\n$`));
  expect(existsSync(join(source, 'harbrook.db'))).toBe(true);

  writeFileSync(join(source, 'harbrook.db'), 'changed later');
  pinUserDataFolder();
  expect(readFileSync(join(path, 'harbrook.db'), 'utf8')).toBe('newer');
});

test("no other account can read the company's data", () => {
  const folder = join(root, 'harbrook-suite');
  const mode = () => statSync(folder).mode & 0o777;
  pinUserDataFolder();
  expect(mode()).toBe(0o700);
  chmodSync(folder, 0o755);
  pinUserDataFolder();
  expect(mode()).toBe(0o700);
});

test('an interrupted copy is finished at the next start, never replaced by an empty database', () => {
  const source = oldVersion('harbrook-desktop', 'data', 1000);
  const path = join(root, 'harbrook-suite');
  // A folder stands where a file must go.
  mkdirSync(join(path, 'harbrook.db-wal.copying'), { recursive: true });
  expect(() => pinUserDataFolder()).toThrow(`${source} could not be copied completely`);
  expect(existsSync(join(path, 'harbrook.db'))).toBe(false);
  expect(readFileSync(join(root, 'hbk-migration-error.log'), 'utf8')).toMatch(/Z {2}Error/);
  rmSync(join(path, 'harbrook.db-wal.copying'), { recursive: true });
  pinUserDataFolder();
  expect(readFileSync(join(path, 'harbrook.db'), 'utf8')).toBe('data');
  expect(readFileSync(join(path, 'library', 'logo.png'), 'utf8')).toBe('logo');
});

test('a second start hands its arguments to the first', async () => {
  const heard: unknown[] = [];
  const start = (given: string[]) => acquireInstanceLock(root, given, again => heard.push(again));
  expect(await start([])).toBe(true);
  expect(await start(['--open-project=7'])).toBe(false);
  await expect.poll(() => heard).toEqual([['--open-project=7']]);
  releaseInstance();
  expect(await start([])).toBe(true);
  releaseInstance();
});

test('a protected secret is read again by the same user, and by nobody else', () => {
  const secret = 'pässword';
  const wrapped = protectedStorage(root, false).wrap(secret);
  expect(wrapped).toMatch(/^enc:v1:/);
  expect(wrapped).not.toContain(Buffer.from(secret).toString('base64').slice(0, 8));
  expect(protectedStorage(root, false).unwrap(wrapped)).toBe(secret);
  const elsewhere = join(root, 'another');
  mkdirSync(elsewhere);
  expect(() => protectedStorage(elsewhere, false).unwrap(wrapped)).toThrow();
  expect(protectedStorage(join(root, 'missing'), false).available()).toBe(false);
  // The key lies in a keychain that does not answer: no new key may take its place.
  writeFileSync(join(elsewhere, 'protection.key'), 'keychain');
  expect(protectedStorage(elsewhere, false).available()).toBe(false);
});
