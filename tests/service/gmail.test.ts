import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { simpleParser } from 'mailparser';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { changesSince } from '../../src/service/mail/gmail/index.ts';
import { data } from '../support/answer.ts';
import { startService, type TestService } from '../support/service.ts';
import { startWebServer, type WebServer } from '../support/web-server.ts';

const API = '/gmail/gmail/v1/users/me';
const TOKEN = '/googleTokens/token';
const USER = '/googleUsers/oauth2/v2/userinfo';

let service: TestService;
let gmail: TestService['api']['gmail'];
let google: WebServer;
/** What the stand-in for Google answers, by path; any other path is a 404. */
let replies: Record<string, object>;
let requests: { url: string; body: string; authorization?: string }[];

beforeEach(async () => {
  requests = [];
  replies = { [TOKEN]: { access_token: 'access', refresh_token: 'refresh', expires_in: 3600 }, [USER]: { email: 'me@x.example' } };
  google = await startWebServer(async (request, response) => {
    const { url = '', headers } = request;
    requests.push({ url, body: await text(request), authorization: headers.authorization });
    const reply = replies[url.split('?')[0]!];
    response.writeHead(reply ? 200 : 404).end(JSON.stringify(reply ?? {}));
  });
  vi.stubEnv('TESSALINE_OUTSIDE_URL', google.address);
  service = await startService();
  gmail = service.api.gmail;
  await gmail.setConfig({ clientId: ' client ', clientSecret: 'secret' });
});
afterEach(() => {
  vi.useRealTimers();
  service.close();
  return google.close();
});

/** Plays the browser, which comes back from the consent page with a code, or with these parameters. */
async function signIn(redirected: Record<string, string> = {}) {
  const connecting = data(gmail.connect());
  await expect.poll(() => service.window.opened).toHaveLength(1);
  const asked = new URL(service.window.opened.pop()!).searchParams;
  await fetch(`${asked.get('redirect_uri')}?${new URLSearchParams({ code: 'code', state: asked.get('state')!, ...redirected })}`);
  return { asked, answer: await connecting };
}
const tokenFile = () => join(service.userData, 'gmail-token.enc');
/** Setting the client makes the connector read its token file anew, as a restart does. */
const statusAfterRestart = () => gmail.setConfig({ clientId: 'client', clientSecret: '********' }).then(() => data(gmail.status()));

it('signs in with PKCE, keeps the tokens encrypted, and forgets them only with their file', async () => {
  expect(await gmail.profile()).toEqual({ success: false, error: 'NOT_CONNECTED' });
  const { asked, answer } = await signIn();
  expect(answer).toEqual({ ok: true, email: 'me@x.example' });
  const exchange = Object.fromEntries(new URLSearchParams(requests[0]!.body));
  expect(exchange).toMatchObject({ client_id: 'client', client_secret: 'secret', code: 'code', redirect_uri: asked.get('redirect_uri') });
  expect(createHash('sha256').update(exchange.code_verifier!).digest('base64url')).toBe(asked.get('code_challenge'));
  expect(readFileSync(tokenFile(), 'utf8')).toMatch(/^enc:v1:/);
  expect(await statusAfterRestart()).toEqual({ ok: true, configured: true, connected: true, email: 'me@x.example' });

  await data(gmail.disconnect());
  expect(await statusAfterRestart()).toMatchObject({ connected: false, email: null });
  await signIn();
  rmSync(tokenFile());
  mkdirSync(tokenFile());
  expect(await gmail.disconnect()).toEqual({ success: false, error: expect.stringContaining('still connected') });
});

it('refuses a sign-in that is forged, declined, or brings no refresh token for a new address', async () => {
  expect((await signIn({ state: 'forged' })).answer).toEqual({ ok: false, error: 'Invalid OAuth response' });
  expect((await signIn({ error: 'access_denied' })).answer).toEqual({ ok: false, error: 'access_denied' });
  expect(requests).toEqual([]);
  await signIn();
  replies[TOKEN] = { access_token: 'second' };
  expect((await signIn()).answer).toMatchObject({ ok: true });
  replies[USER] = { email: 'other@x.example' };
  expect((await signIn()).answer).toEqual({ ok: false, error: expect.stringMatching(/^No refresh token returned/) });
  await gmail.setConfig({ clientId: '', clientSecret: '' });
  expect(await data(gmail.connect())).toEqual({ ok: false, error: 'GMAIL_NOT_CONFIGURED' });
});

it('refreshes the access token in its last minute', async () => {
  await signIn();
  replies = { [TOKEN]: { access_token: 'fresh' }, [`${API}/profile`]: { emailAddress: 'me@x.example', historyId: '7', messagesTotal: 3 } };
  vi.useFakeTimers({ toFake: ['Date'] });
  for (const [seconds, token] of [
    [3500, 'access'],
    [41, 'fresh'],
  ] as const) {
    vi.setSystemTime(Date.now() + seconds * 1000);
    expect(await data(gmail.profile())).toEqual({ ok: true, email: 'me@x.example', historyId: '7', total: 3 });
    expect(requests.at(-1)?.authorization).toBe(`Bearer ${token}`);
  }
  expect(await changesSince(1)).toEqual({ ok: false, error: 'Gmail API 404', needsFullSync: true });
});

it('lists the threads that can be read, and collects bodies and attachments', async () => {
  await signIn();
  const body = (mimeType: string, content: string) => ({ mimeType, body: { data: Buffer.from(content).toString('base64url') } });
  const parts = [
    { mimeType: 'multipart/alternative', parts: [body('text/plain', 'é'), body('text/html', '<b>é</b>')] },
    { mimeType: 'application/pdf', filename: 'a.pdf', body: { attachmentId: 'p', size: 9 } },
  ];
  replies[`${API}/threads`] = { threads: [{ id: 'gone' }, { id: 'a/b', snippet: 'Hi' }] };
  replies[`${API}/threads/a%2Fb`] = {
    messages: [{ id: 'm', labelIds: ['UNREAD'], payload: { headers: [{ name: 'FROM', value: 'z' }], parts } }],
  };
  expect((await data(gmail.listThreads({ max: 500 }))).threads).toEqual([
    { id: 'a/b', count: 1, from: 'z', subject: '(no subject)', date: '', snippet: 'Hi', unread: true },
  ]);
  expect(requests.map(({ url }) => url)).toContain(`${API}/threads?q=in%3Ainbox&maxResults=100`);
  expect((await data(gmail.getThread('a/b'))).messages).toMatchObject([
    { text: 'é', html: '<b>é</b>', attachments: [{ id: 'p', filename: 'a.pdf', size: 9 }] },
  ]);
});

it('sends a message that another parser reads back whole, and none with a line break in a header', async () => {
  await signIn();
  replies[`${API}/messages/send`] = {};
  const subject = 'Façade — épaisseur ≥ ⅜ po, côté nord de l’école';
  const attachments = ['Reçu détaillé de février.pdf', 'a "b".pdf'].map(filename => ({ filename, dataBase64: 'aGk=' }));
  await data(gmail.send({ to: '"Côté, Zoë" <z@x.example>, b@x.example', subject, text: 'é <b> & c', attachments, threadId: 't' }));
  const { raw, threadId } = JSON.parse(requests.at(-1)!.body);
  expect(Buffer.from(raw, 'base64url').toString().split('\r\n\r\n')[0]).not.toMatch(/\P{ASCII}/u);
  expect({ ...(await simpleParser(Buffer.from(raw, 'base64url'))), threadId }).toMatchObject({
    threadId: 't',
    subject,
    from: { text: 'me@x.example' },
    to: { value: [{ name: 'Côté, Zoë', address: 'z@x.example' }, { address: 'b@x.example' }] },
    html: expect.stringContaining('<pre>é &lt;b&gt; &amp; c</pre>'),
    attachments: attachments.map(({ filename }) => ({ filename, content: Buffer.from('hi') })),
  });
  expect(await gmail.send({ to: 'a@x.example', subject: 'a\nBcc: b' })).toEqual({
    success: false,
    error: expect.stringContaining('subject'),
  });
});
