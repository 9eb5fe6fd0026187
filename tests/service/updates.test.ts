import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import { chmodSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import https from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import tlsOptions from 'smtp-server/lib/tls-options.js';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest';
import { isNewer, signedMessage } from '../../src/host/updates/feed.ts';
import { get } from '../../src/host/updates/get.ts';
import { createFeedUpdater } from '../../src/host/updates/updater.ts';
import { startService } from '../support/service.ts';

const maker = generateKeyPairSync('ed25519');
const publicKeyB64 = maker.publicKey.export({ format: 'der', type: 'spki' }).subarray(-32).toString('base64');
/** Writes down what it was started with. */
const INSTALLER = '#!/bin/sh\nprintf "%s " "$@" > "$0.started"\n';

/** What the server answers by path: a body, or where it sends us on to. */
let answers: Record<string, { body?: string; status?: number; location?: string }>;
let asked: string[];
const server = https.createServer(tlsOptions({}), (request, response) => {
  const path = request.url!.split('?')[0]!;
  asked.push(path);
  if (path === '/silent') return void response.write('half');
  const { body = '', status = 200, location } = answers[path] ?? { status: 404 };
  response.writeHead(status, { 'content-length': Buffer.byteLength(body), ...(location && { location }) }).end(body);
});
let feedUrl: string;
beforeAll(async () => {
  https.globalAgent.options.rejectUnauthorized = false;
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  feedUrl = `https://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => {
  https.globalAgent.options.rejectUnauthorized = undefined;
  server.closeAllConnections();
  server.close();
});

let tmpDir: string;
let notices: [string, unknown][];
let updater: ReturnType<typeof createFeedUpdater>;
beforeEach(() => {
  tmpDir = mkdtempSync(join(tmpdir(), 'hbk-update-'));
  notices = [];
  asked = [];
  answers = { '/setup-2.exe': { body: INSTALLER } };
  const send = (channel: string, payload?: unknown) => void notices.push([channel, payload]);
  updater = createFeedUpdater({ feedUrl: `${feedUrl}/`, currentVersion: '1.9.9', publicKeyB64, send, tmpDir });
});
afterEach(() => rmSync(tmpDir, { recursive: true, force: true }));

function feed(changes: Record<string, string> = {}): string {
  const release = { version: '1.10.0', path: 'setup-2.exe', sha512: createHash('sha512').update(INSTALLER).digest('base64') };
  const signature = sign(null, signedMessage(release), maker.privateKey).toString('base64');
  const lines = { ...release, releaseDate: "'2026-06-01T00:00:00.000Z'", signature, ...changes };
  return `files:\n  - url: x.exe\n    sha512: other\n    size: 4711\n${Object.entries(lines)
    .map(([key, value]) => `${key}: ${value}\r\n`)
    .join('')}`;
}

it('fetches a signed release once, though asked twice, and starts its installer unless it has changed since', async () => {
  answers['/latest.yml'] = { status: 302, location: '/moved.yml' };
  answers['/moved.yml'] = { body: feed() };
  await expect(updater.download()).rejects.toThrow('No update to download');
  await updater.check({ autoDownload: false });
  const [found, busy, path] = await Promise.all([updater.check(), updater.check(), updater.download()]);
  expect([found, busy]).toEqual([
    { ok: true, available: true, version: '1.10.0' },
    { ok: true, busy: true },
  ]);
  expect(asked.filter(path => path.endsWith('.exe'))).toEqual(['/setup-2.exe']);
  const about = { version: '1.10.0', releaseNotes: null, releaseDate: '2026-06-01T00:00:00.000Z', size: 4711 };
  expect(notices.slice(-2)).toEqual([
    ['updater:available', about],
    ['updater:downloaded', about],
  ]);

  chmodSync(path, 0o755);
  await updater.install('/opt/tessaline');
  await expect.poll(() => readFileSync(`${path}.started`, 'utf8')).toBe('--tsl-update --target=/opt/tessaline ');
  writeFileSync(path, `${INSTALLER}# and more`);
  await expect(updater.install('/opt/tessaline')).rejects.toThrow('Downloaded update changed on disk — not installed');
});

const unsigned = 'Update 1.10.0 is not signed by Tessaline — not installed';
it.each<[string, () => typeof answers, string]>([
  ['without a signature', () => ({ '/latest.yml': { body: feed({ signature: '' }) } }), unsigned],
  ['signed for another installer', () => ({ '/latest.yml': { body: feed({ path: 'evil.exe' }) } }), unsigned],
  [
    'outside the download folder',
    () => ({ '/latest.yml': { body: feed({ path: '../x.exe' }) } }),
    'Update feed points at an unexpected file',
  ],
  ['without a checksum', () => ({ '/latest.yml': { body: feed({ sha512: '' }) } }), 'Update feed is missing version/path/sha512'],
  [
    'whose installer was altered',
    () => ({ '/latest.yml': { body: feed() }, '/setup-2.exe': { body: 'evil' } }),
    'Downloaded update failed its checksum — not installed',
  ],
  [
    'from another server',
    () => ({ '/latest.yml': { status: 301, location: 'https://example.com/' } }),
    'Update server redirected to another host',
  ],
  [
    'over an open line',
    () => ({ '/latest.yml': { status: 307, location: `${feedUrl.replace('https', 'http')}/` } }),
    'Update server redirected to another host',
  ],
  ['that leads in a circle', () => ({ '/latest.yml': { status: 302, location: '/latest.yml' } }), 'Update server returned 302'],
])('installs no release %s', async (_fault, serve, reason) => {
  Object.assign(answers, serve());
  expect(await updater.check()).toEqual({ ok: false, reason });
  expect(notices.at(-1)).toEqual(['updater:error', { message: reason }]);
  expect(readdirSync(tmpDir)).toEqual([]);
  await expect(updater.install('/opt')).rejects.toThrow('Update not downloaded yet');
});

it('times out on a server that stops responding', async () => {
  const whole = get(`${feedUrl}/silent`, { timeoutMs: 50 }).then(text);
  await expect(whole).rejects.toThrow('Update server did not respond');
});

it('knows the newer of two versions', async () => {
  const newer = (a: string, b: string) => [isNewer(a, b), isNewer(b, a)];
  expect([newer('1.10.0', '1.9.9'), newer('2.0.0-beta.1', '2.0.0'), newer('1.2', '1.2.0')]).toEqual([
    [true, false],
    [false, false],
    [false, false],
  ]);
  answers['/latest.yml'] = { body: feed({ version: '1.9.9', signature: '' }) };
  expect(await updater.check()).toEqual({ ok: true, available: false });
  expect(notices).toEqual([['updater:not-available', undefined]]);
});

it('does not update a program that was not installed by an installer', async () => {
  const service = await startService();
  expect(await service.api.checkForUpdate()).toEqual({ ok: false, reason: 'updates are off in this build' });
  expect(await service.api.downloadUpdate()).toEqual({ ok: false });
  expect(await service.api.installUpdate()).toEqual({ ok: false, reason: 'Update not downloaded yet' });
  service.close();
});
