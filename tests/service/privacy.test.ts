import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { database, run, value } from '../../src/service/core/database.ts';
import { desktop } from '../../src/service/core/desktop.ts';
import { zipEntries } from '../../src/service/files/zip.ts';
import { setSetting } from '../../src/service/settings/store.ts';
import { startService, type TestService } from '../support/service.ts';

/** As on a computer where another program holds this folder open. */
const held = vi.hoisted(() => ({ name: '' }));
vi.mock('node:fs', async original => {
  const fs = await original<typeof import('node:fs')>();
  const rmSync: typeof fs.rmSync = (path, options) => {
    if (held.name && String(path).endsWith(held.name)) throw new Error(`EBUSY: ${held.name}`);
    fs.rmSync(path, options);
  };
  return { ...fs, rmSync };
});

let service: TestService;
beforeEach(async () => {
  service = await startService();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  service.close();
});

async function exported(path: string): Promise<Record<string, string>> {
  const files: Record<string, string> = {};
  for await (const entry of zipEntries(path)) files[entry.name.toString()] = await text(await entry.open());
  return files;
}

it('exports every table as people can read it, without credentials', async () => {
  run("insert into projects (name, client) values ('Tower', ?)", 'Lee, "Ann"\u2028Ltd\nToronto');
  run("insert into projects (name, client) values ('=7*191', ?)", 'Lot 4\r=7*191');
  setSetting('smtp_pass', 'mail-secret');
  database().exec('create table "odd name" (a)');
  writeFileSync(join(service.userData, 'config.json'), '{"theme":"dark"}');
  const target = join(service.userData, 'mine.zip');
  service.window.choose(target);
  const answer = await service.api.privacyExportData();
  const tableCount = value<number>("select count(*) from sqlite_master where type = 'table' and substr(name, 1, 7) <> 'sqlite_'");
  expect(answer).toMatchObject({ ok: true, filePath: target, tableCount });

  const files = await exported(target);
  const [project, formula] = JSON.parse(files['data/projects.json']!);
  expect(formula.name).toBe('=7*191');
  expect(files['data/projects.csv']).toContain(",'=7*191,");
  expect(files['data/projects.csv']).toContain('"Lot 4\r=7*191"');
  expect(project).toMatchObject({ name: 'Tower', client: 'Lee, "Ann"\u2028Ltd\nToronto' });
  expect(files['data/projects.csv']).toContain('"Lee, ""Ann""\u2028Ltd\nToronto"');
  expect(files['data/permits.json']).toBe('[]');
  expect(files['data/permits.csv']).toBeUndefined();
  expect(files['data/odd name.error.txt']).toBe('Error exporting table odd name: unsafe SQL export table: "odd name"');
  expect(JSON.parse(files['all-data.json']!).projects).toEqual([project, formula]);
  expect(JSON.parse(files['manifest.json']!)).toMatchObject({ tableCount });
  expect(files['settings.json']).toBe('{"theme":"dark"}');
  expect(JSON.parse(files['data/user_sessions.json']!)).toMatchObject([{ token: '********' }]);
  expect(JSON.parse(files['data/users.json']!)).toMatchObject([{ password_hash: '********' }]);
  expect(Object.values(files).join()).not.toContain(Buffer.from('mail-secret').toString('base64'));
  expect(readdirSync(desktop().folders.temp)).toEqual([]);
});

it('writes nothing when the chooser is closed or the folder cannot be written', async () => {
  expect(await service.api.privacyExportData()).toEqual({ ok: false, reason: 'cancelled' });
  service.window.choose(join(service.userData, 'missing', 'mine.zip'));
  expect(await service.api.privacyExportData()).toEqual({ ok: false, reason: expect.stringContaining('could not be saved') });
});

it('deletes only with a token of the last minute', async () => {
  const refused = { ok: false, reason: expect.stringContaining('Invalid or expired confirmation token') };
  const remove = (confirmationToken: string) => service.api.privacyDeleteAccount({ confirmationToken });
  const quit = vi.spyOn(desktop(), 'quit');
  mkdirSync(join(service.userData, 'drawings', 'set-1'), { recursive: true });
  writeFileSync(join(service.userData, 'remembered-login.bin'), 'x');
  writeFileSync(join(service.userData, 'window-state.json'), '{}');

  vi.useFakeTimers({ toFake: ['Date', 'setTimeout'] });
  expect(await remove('')).toEqual(refused);
  const replaced = await service.api.privacyRequestDeleteToken();
  const late = await service.api.privacyRequestDeleteToken();
  expect(await remove(replaced.token)).toEqual(refused);
  vi.setSystemTime(Number(late.expiresAt) + 1);
  expect(await remove(late.token)).toEqual(refused);
  expect(await service.api.getProjectsCount()).toMatchObject({ success: true });

  const { token } = await service.api.privacyRequestDeleteToken();
  expect(await remove(token)).toMatchObject({ ok: true, deletedAt: expect.any(String) });
  expect(readdirSync(service.userData).sort()).toEqual(['window-state.json']);
  expect(quit).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1500);
  expect(quit).toHaveBeenCalledOnce();
  expect(existsSync(join(service.userData, 'harbrook.db'))).toBe(false);
});

it('reports what it could not delete', async () => {
  mkdirSync(join(service.userData, 'drawings'));
  const { token } = await service.api.privacyRequestDeleteToken();
  held.name = 'drawings';
  const answer = await service.api.privacyDeleteAccount({ confirmationToken: token });
  held.name = '';
  expect(answer).toEqual({ ok: false, reason: expect.stringMatching(/Could not delete drawings in .*EBUSY/) });
});
