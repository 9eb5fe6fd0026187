import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, it, onTestFinished } from 'vitest';
import { withoutLocation } from '../../src/service/mail/imap.ts';
import { data } from '../support/answer.ts';
import { startImapServer, whyNoImapServer } from '../support/imap.ts';
import { startService } from '../support/service.ts';

beforeEach(({ skip }) => skip(Boolean(whyNoImapServer()), whyNoImapServer()));

/** A mailbox whose INBOX holds these messages, which arrived on the given days of January. */
async function mailboxWith(messages: [source: string, day?: number][], options?: Parameters<typeof startImapServer>[0]) {
  const [service, server] = await Promise.all([startService(), startImapServer(options)]);
  onTestFinished(() => server.close().then(service.close));
  await service.api.saveSettings(server.settings);
  await server.withClient(async client => {
    for (const [source, day = 1] of messages) await client.append('INBOX', source, [], new Date(Date.UTC(2026, 0, day)));
  });
  const { imap } = service.api;
  const list = async (folder?: string, limit?: number) => (await data(imap.listMessages({ folder, limit }))).messages;
  return { ...service, imap, server, list };
}

const NOTE = 'From: a@x.example\r\nSubject: Note\r\n\r\nText';

it('lists the last messages of a folder, newest first', async () => {
  const { imap, list } = await mailboxWith([
    [NOTE, 9],
    ['From: =?UTF-8?Q?Zo=C3=AB?= <z@x.example>\r\nTo: B <b@x.example>, c@x.example\r\nSubject: Late\r\n\r\n.', 5],
    ['From: a@x.example\r\n\r\n.', 2],
  ]);
  expect(await list('', 2)).toMatchObject([
    { uid: 2, from: 'Zoë <z@x.example>', to: 'b@x.example, c@x.example', subject: 'Late', unread: true, date: '2026-01-05T00:00:00.000Z' },
    { uid: 3, from: '<a@x.example>', subject: '(no subject)' },
  ]);
  expect([(await list('INBOX', -5)).length, (await list('INBOX', 0)).length, (await list('Deleted Items')).length]).toEqual([1, 3, 0]);
  expect((await data(imap.listFolders())).folders).toMatchObject([{ path: 'INBOX' }, { path: 'Deleted Items', specialUse: '\\Trash' }]);
  expect(await imap.listMessages({ folder: 'Nowhere' })).toEqual({ success: false, error: expect.stringContaining('Nowhere') });
});

it('reads a message without the contents of its attachments, and marks it', async () => {
  const parts = [
    'Subject: Plans\r\nCc: c@x.example\r\nContent-Type: multipart/mixed; boundary=b\r\n',
    '--b\r\nContent-Type: text/html\r\n\r\n<b>See</b>',
    '--b\r\nContent-Type: application/pdf\r\nContent-Disposition: attachment; filename="../x.exe"\r\n\r\n12345',
    '--b--',
  ];
  const { imap, list } = await mailboxWith([[parts.join('\r\n')]]);
  const message = await data(imap.getMessage({ uid: 1 }));
  expect(message).toMatchObject({ subject: 'Plans', cc: 'c@x.example', from: '', html: '<b>See</b>' });
  expect(message).toHaveProperty('attachments', [{ filename: '../x.exe', size: 5, contentType: 'application/pdf' }]);
  expect(await list()).toMatchObject([{ unread: false }]);
  await data(imap.mark({ uid: 1, seen: false }));
  expect(await list()).toMatchObject([{ unread: true }]);
  expect(await data(imap.getMessage({ uid: 7 }))).toEqual({ ok: false, error: 'Message not found' });
  expect(await imap.getMessage({ uid: 0 })).toEqual({ success: false, error: 'uid required' });
});

it.each([
  ['Fri, 4 Dec 2026 14:30:00\r\n -0500 (EST)', '2026-12-04T19:30:00.000Z'],
  ['Fri, 4 Dec 2026 14:30:00 Eastern Standard Time', '2026-01-09T00:00:00.000Z'],
  ['ven., 4 déc. 2026 14:30:00 -0500', '2026-01-09T00:00:00.000Z'],
])('dates a message from %j, or by its arrival where that cannot be read', async (written, date) => {
  const { imap } = await mailboxWith([[`Date: ${written}\r\n${NOTE}`, 9]]);
  expect(await data(imap.getMessage({ uid: 1 }))).toMatchObject({ date });
});

it('moves a message to the trash of any name, and keeps it when the move is refused or the connection drops', async () => {
  const { imap, list, server } = await mailboxWith([[NOTE]], { trash: 'Bin of ours' });
  server.intercept = (command, socket) => command.includes('MOVE') && socket.write(`${command.split(' ')[0]} NO Try later\r\n`);
  expect(await imap.delete({ uid: 1 })).toMatchObject({ success: false });
  server.intercept = (command, socket) => /LIST "" "?\*/.test(command) && socket.destroy();
  expect(await imap.delete({ uid: 1 })).toMatchObject({ success: false });
  server.intercept = undefined;
  expect(await list()).toMatchObject([{ flags: expect.not.arrayContaining(['\\Deleted']) }]);

  expect(await data(imap.delete({ uid: 1 }))).toEqual({ ok: true, trashed: true });
  expect(await imap.delete({ folder: 'Bin of ours', uid: 1 })).toMatchObject({ success: false });
  expect([(await list()).length, (await list('Bin of ours')).length]).toEqual([0, 1]);
});

it('expunges that one message where there is no trash', async () => {
  const { imap, list } = await mailboxWith([[NOTE], [NOTE]], { trash: null });
  expect(await data(imap.delete({ uid: 1 }))).toEqual({ ok: true, trashed: false });
  expect(await list()).toMatchObject([{ uid: 2 }]);
});

it('says why it cannot sign in, and logs no password', async () => {
  const { api, imap, server, userData } = await mailboxWith([]);
  expect(await data(imap.test())).toEqual({ ok: true });
  const cases: [Record<string, string>, RegExp][] = [
    [{ imap_password: 'wrong-secret' }, /^Authentication failed\.$/],
    [{ imap_host: '127.0.0.1' }, /^The mail server's certificate is not trusted/],
    [{ imap_port: '9' }, /^The mail server refused the connection/],
    [{ imap_user: '' }, /^IMAP not configured/],
    [{ imap_password: '' }, /^No mail password is stored for this computer/],
    [{ imap_tls: '0' }, /^TLS required/],
  ];
  for (const [change, text] of cases) {
    await api.saveSettings({ ...server.settings, ...change });
    expect(await data(imap.test())).toEqual({ ok: false, error: expect.stringMatching(text) });
    expect(await imap.listFolders()).toEqual({ success: false, error: expect.stringMatching(text) });
  }
  expect(readFileSync(join(userData, 'error.log'), 'utf8')).not.toContain('-secret');
  expect(withoutLocation('Invalid format given at host:993\n    at connect (a.js)')).toBe('Invalid format given');
});
