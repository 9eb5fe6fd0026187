// The listing of a large mailbox beside the IMAP library alone, and other calls while a mail server does not answer.
import { spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import { join } from 'node:path';
import { data } from '../../tests/support/answer.ts';
import makeCertificate, { testCertificate } from '../../tests/support/certificate.ts';
import { startImapServer, whyNoImapServer } from '../../tests/support/imap.ts';
import { startService } from '../../tests/support/service.ts';
import { timed } from '../measure.ts';

const MESSAGES = 10_000;
const LISTED = 50;
/**
 * The service may take this many times as long as the library alone: 26 ms against 20 ms is 1.3
 * and still passes.
 */
const RATIO_LIMIT = 1.3;
const WAIT_LIMIT_MS = 50;
/** Other programs on the machine only add to a time: the best run counts. */
const RUNS = 15;

async function measureListing(): Promise<void> {
  const [service, server] = await Promise.all([startService(), startImapServer()]);
  await service.api.saveSettings(server.settings);
  await server.withClient(client => client.mailboxOpen('INBOX'));
  for (let count = 0; count < MESSAGES; count++) {
    const source = `From: Karen <karen@x.example>\r\nTo: office@x.example\r\nSubject: Question ${count}\r\n\r\n${'Text. '.repeat(300)}`;
    // Written straight into the Maildir folder, without a delivery. The rising number keeps the
    // names apart, and the S after "2," marks the message as read.
    writeFileSync(join(server.maildir, 'cur', `${1_700_000_000 + count}.bench:2,S`), source);
  }
  const [ours, alone]: [number[], number[]] = [[], []];
  for (let run = 0; run < RUNS; run++) {
    // The clock starts before withClient and stops inside its callback, so what withClient does
    // after the callback is not counted.
    const start = performance.now();
    await server.withClient(async client => {
      const { exists } = await client.mailboxOpen('INBOX');
      // Shows that the server has noticed all the files; a shorter mailbox would make the
      // comparison meaningless.
      if (exists !== MESSAGES) throw new Error(`The mailbox holds ${exists} messages`);
      // From 10,000 − 50 + 1 = 9,951 to the end: the newest 50 messages, as many as the service is
      // asked for.
      await client.fetchAll(`${exists - LISTED + 1}:*`, { envelope: true, flags: true, size: true, internalDate: true, uid: true });
      alone.push(performance.now() - start);
    });
    ours.push(await timed(() => data(service.api.imap.listMessages({ limit: LISTED }))));
  }
  const [best, bestAlone] = [Math.min(...ours), Math.min(...alone)];
  const ratio = best / bestAlone;
  console.log(
    `Newest ${LISTED} of ${MESSAGES} messages: ${best.toFixed(1)} ms, the library alone ${bestAlone.toFixed(1)} ms: ${ratio.toFixed(2)} times (at most ${RATIO_LIMIT})`,
  );
  if (ratio > RATIO_LIMIT) process.exitCode = 1;
  await server.close();
  service.close();
}

async function measureSilentServer(): Promise<void> {
  const sockets: Socket[] = [];
  // Accepts connections and never writes a byte. Without the empty handler, an error on a socket
  // would end the process.
  const silent = createServer(socket => sockets.push(socket.on('error', () => {})));
  await once(silent.listen(0, '127.0.0.1'), 'listening');
  const { port } = silent.address() as AddressInfo;
  const { api, close } = await startService();
  await api.saveSettings({
    smtp_host: '127.0.0.1',
    smtp_port: port,
    smtp_from: 'office@x.example',
    imap_host: '127.0.0.1',
    imap_port: port,
    imap_user: 'a',
    imap_password: 'b',
  });
  const start = performance.now();
  let answers: object[] | undefined;
  // Not awaited, so that the loop can read while both calls hang; it ends once both have answered.
  void Promise.all([api.sendEmail({ to: 'a@x.example' }), api.imap.listFolders()]).then(both => (answers = both));
  const waits: number[] = [];
  while (!answers) {
    // Like a call from a window, which waits for its turn first.
    const wait = await timed(() => new Promise(resolve => setImmediate(resolve)).then(() => data(api.getPermits(1))));
    // Reads count from the moment that the SMTP and the IMAP connection are both open.
    if (sockets.length === 2) waits.push(wait);
    await new Promise(resolve => setTimeout(resolve, 5));
  }
  const longest = Math.max(...waits);
  console.log(`Longest of ${waits.length} reads while SMTP and IMAP do not answer: ${longest.toFixed(1)} ms (at most ${WAIT_LIMIT_MS} ms)`);
  console.log(`Both gave up after ${((performance.now() - start) / 1000).toFixed(1)} s: ${JSON.stringify(answers)}`);
  // Without any counted read, the maximum is -Infinity and would pass, hence the check of the
  // length.
  if (waits.length === 0 || longest > WAIT_LIMIT_MS) process.exitCode = 1;
  // The server closes fully once its connections are gone, so these go first.
  for (const socket of sockets) socket.destroy();
  silent.close();
  close();
}

// Only a process that starts after the certificate was made trusts it.
const removeCertificate = testCertificate() ? undefined : makeCertificate();
// If this process has just made the certificate, it runs the script again in a child, which finds
// it there and measures. A child ended by a signal has no status and counts as 1.
if (whyNoImapServer()) console.log(`Not measured: ${whyNoImapServer()}`);
else if (removeCertificate) process.exitCode = spawnSync(process.execPath, ['scripts/bench.mjs', 'mail'], { stdio: 'inherit' }).status ?? 1;
else {
  await measureListing();
  await measureSilentServer();
}
// Runs after the child has ended, as spawnSync waits for it. In the child there is nothing to
// remove.
removeCertificate?.();
