import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { MAX_MESSAGE_BYTES, type PageServer, startPageServer } from '../../src/platform/page-server.ts';

let server: PageServer;
const folder = mkdtempSync(join(tmpdir(), 'hbk-pages-'));
const pages = join(folder, 'pages');

beforeAll(async () => {
  writeFileSync(join(folder, 'secret.txt'), 'secret');
  server = await startPageServer({
    host: 'localhost',
    staticFolders: [['/', folder]],
    icon: '',
    headers: () => ({ 'X-Frame-Options': 'DENY' }),
    dropped: join(pages, 'dropped'),
    kept: join(pages, 'kept'),
    onCall: (window, method, given) =>
      JSON.stringify([window, method, ...given.map(one => (one instanceof Uint8Array ? one.length : one))]),
    onDisconnected: () => {},
  });
});
afterAll(async () => {
  await server.close();
  rmSync(folder, { recursive: true });
});

const ours = () => ({ host: 'localhost', cookie: `${server.cookie.name}=${server.cookie.value}` });

function ask(path: string, headers: object, body?: string): Promise<{ status: number; text: string }> {
  return new Promise((resolve, reject) => {
    const sent = request({ port: server.port, path, method: body === undefined ? 'GET' : 'POST', headers: { ...headers } }, answer => {
      let text = '';
      answer.on('data', data => {
        text += data;
      });
      answer.on('end', () => resolve({ status: answer.statusCode!, text }));
    });
    sent.on('error', reject);
    sent.end(body);
  });
}

test('a page is served to our own windows only', async () => {
  const cookie = `${server.cookie.name}=${server.cookie.value}`;
  const cases: [string, object, number][] = [
    ['/secret.txt', ours(), 200],
    ['/secret.txt', { host: 'localhost' }, 403],
    ['/secret.txt', { host: 'localhost', cookie: `${server.cookie.name}=${'0'.repeat(64)}` }, 403],
    ['/secret.txt', { host: 'evil.example', cookie }, 403],
    ['/secret.txt', { host: `localhost:${server.port}`, cookie }, 403],
    ['/secret.txt', { ...ours(), origin: 'https://evil.example' }, 403],
    ['/..%2f..%2f..%2fetc/passwd', ours(), 404],
    ['/%E0%A4%A', ours(), 400],
  ];
  for (const [path, headers, status] of cases) expect([path, headers, (await ask(path, headers)).status]).toEqual([path, headers, status]);
});

test.each([
  ['', 'dropped'],
  ['&keep', 'kept'],
])('a file dropped with "%s" arrives whole, under its own name and in no place but "%s"', async (wish, place) => {
  const content = 'é'.repeat(200_000);
  const { text } = await ask(`/upload?name=${encodeURIComponent('../../Plan: A1.pdf')}${wish}`, ours(), content);
  const { path } = JSON.parse(text) as { path: string };
  expect(path.startsWith(join(pages, place))).toBe(true);
  expect(path).toMatch(/Plan_ A1\.pdf$/);
  expect(readFileSync(path, 'utf8')).toBe(content);
});

const open = (headers: object) =>
  new Promise<WebSocket>((resolve, reject) => {
    const socket = new WebSocket(`ws://127.0.0.1:${server.port}/socket?window=w1`, { headers: { ...headers } });
    socket.once('open', () => resolve(socket)).once('error', reject);
  });

test('the socket accepts our own origin only', async () => {
  const origin = 'http://localhost';
  const refused = [ours(), { ...ours(), origin: 'http://localhost:8080' }, { ...ours(), origin: 'null' }, { host: 'localhost', origin }];
  for (const headers of refused) await expect(open(headers)).rejects.toThrow('403');
  (await open({ ...ours(), origin })).close();
});

test('an upgrade for an address that cannot be parsed, or one that is cut off, does not end the server', async () => {
  for (const cookie of ['', ours().cookie]) {
    const socket = connect(server.port, '127.0.0.1');
    const headers = `Host: localhost\r\nOrigin: http://localhost\r\nCookie: ${cookie}\r\nConnection: Upgrade\r\nUpgrade: websocket`;
    socket.write(`GET // HTTP/1.1\r\n${headers}\r\n\r\n`);
    expect(String((await once(socket, 'data'))[0])).toMatch(/^HTTP\/1.1 40\d/);
    socket.resetAndDestroy();
  }
  expect((await ask('/secret.txt', ours())).status).toBe(200);
});

test('an unreadable or oversized message is refused, and the socket stays open', async () => {
  const socket = await open({ ...ours(), origin: 'http://localhost' });
  const answerTo = (text: string) => {
    const answer = new Promise(resolve => socket.once('message', data => resolve(JSON.parse(String(data)))));
    socket.send(text);
    return answer;
  };
  expect(await answerTo(`[7,"save",["${'x'.repeat(MAX_MESSAGE_BYTES)}"]]`)).toEqual([7, null, expect.stringContaining('too large')]);
  expect(await answerTo('[8,"save",[')).toEqual([8, null, 'The request could not be read']);
  expect(await answerTo('{"method":"save"}')).toEqual([-1, null, 'The request has no known form']);
  expect(await answerTo('[9,"save",[5,{"$bytes":"AAEC"}]]')).toEqual([9, ['w1', 'save', 5, 3]]);
  const long = 'é'.repeat(200_000);
  expect(await answerTo(`[10,"save",["${long}"]]`)).toEqual([10, ['w1', 'save', long]]);
  socket.close();
});
