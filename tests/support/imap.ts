import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  chmodSync,
  chownSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createServer, type TLSSocket } from 'node:tls';
import { ImapFlow } from 'imapflow';
import { testCertificate } from './certificate.ts';

const USER = 'office';
const PASSWORD = 'imap-secret';
/** Dovecot refuses to serve mail as root. */
const NOBODY = process.getuid?.() === 0 ? { uid: 65534, gid: 65534 } : undefined;
const UNPACKED = join(tmpdir(), `hbk-dovecot-${process.getuid?.()}`);

/** Fetches and unpacks Dovecot once a machine. It is not installed, since its package would start a system service. */
function unpackDovecot(): void {
  const folder = mkdtempSync(`${UNPACKED}-`);
  const run = (program: string, ...args: string[]) => execFileSync(program, args, { cwd: folder, stdio: 'pipe' });
  try {
    chmodSync(folder, 0o755);
    for (const name of ['lists/partial', 'cache', 'root']) mkdirSync(join(folder, name), { recursive: true });
    const apt = ['-qq', '-o', `Dir::State::Lists=${folder}/lists`, '-o', `Dir::Cache=${folder}/cache`, '-o', 'Debug::NoLocking=1'];
    run('apt-get', ...apt, 'update');
    run('apt-get', ...apt, 'install', '-y', '--reinstall', '--download-only', '--no-install-recommends', 'dovecot-core', 'dovecot-imapd');
    for (const name of readdirSync(join(folder, 'cache/archives')))
      if (name.endsWith('.deb')) run('dpkg', '-x', `cache/archives/${name}`, 'root');
    renameSync(join(folder, 'root'), UNPACKED);
  } catch (error) {
    // Another test file may have been quicker.
    if (!existsSync(UNPACKED)) throw error;
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

/** Why this machine cannot run the IMAP server; none when it can. For `context.skip`. */
export function whyNoImapServer(): string | undefined {
  if (!existsSync('/usr/bin/apt-get')) return 'The IMAP server of these tests is fetched with apt, which this machine does not have.';
  return testCertificate() ? undefined : 'The IMAP server of these tests needs a certificate, and this machine has no openssl.';
}

export interface ImapTestServer {
  /** For `api.saveSettings`. */
  settings: Record<string, string>;
  /** The Maildir: a message in `cur` is in INBOX. */
  maildir: string;
  /** Works in the mailbox as another mail program would. */
  withClient<T>(work: (client: ImapFlow) => Promise<T>): Promise<T>;
  /** Sees each piece that a client sends; when it answers true, it has dealt with it and the server does not get it. */
  intercept?(command: string, socket: TLSSocket): unknown;
  close(): Promise<void>;
}

/** A real IMAP server on loopback. TLS and the password check are done here; all after that is Dovecot. */
export async function startImapServer({ trash = 'Deleted Items' }: { trash?: string | null } = {}): Promise<ImapTestServer> {
  if (!existsSync(UNPACKED)) unpackDovecot();
  if (lstatSync(UNPACKED).uid !== process.getuid?.()) throw new Error(`${UNPACKED} belongs to another user; its programs are not run`);
  const home = mkdtempSync(join(tmpdir(), 'hbk-imap-'));
  if (NOBODY) chownSync(home, NOBODY.uid, NOBODY.gid);
  const mailboxes = trash ? `mailbox "${trash}" {\n auto = create\n special_use = \\Trash\n}` : '';
  const config = `ssl = no\nmail_location = maildir:${home}/mail\nmail_fsync = never\nstats_writer_socket_path =\nnamespace inbox {\ninbox = yes\n${mailboxes}\n}\n`;
  writeFileSync(join(home, 'conf'), config);
  const lib = `${UNPACKED}/usr/lib`;
  const LD_LIBRARY_PATH = readdirSync(lib)
    .map(name => join(lib, name))
    .join(':');
  const sessions = new Set<ChildProcess>();
  const sockets = new Set<TLSSocket>();

  const server = createServer({ ...testCertificate(), noDelay: true }, socket => {
    sockets.add(socket);
    socket.on('error', () => {}).write('* OK [CAPABILITY IMAP4rev1] ready\r\n');
    socket.once('data', line => {
      const [tag, ...words] = String(line).trim().split(' ');
      if (words.join(' ') !== `LOGIN "${USER}" "${PASSWORD}"`)
        return void socket.end(`${tag} NO [AUTHENTICATIONFAILED] Authentication failed.\r\n`);
      const session = spawn(
        `${UNPACKED}/usr/bin/doveconf`,
        ['-f', 'service=imap', '-c', `${home}/conf`, '-m', 'imap', '-e', `${lib}/dovecot/imap`],
        {
          ...NOBODY,
          env: { USER, HOME: home, IMAPLOGINTAG: tag, LD_LIBRARY_PATH },
          stdio: ['pipe', 'pipe', 'ignore'],
        },
      );
      sessions.add(session.once('exit', () => sessions.delete(session)));
      session.stdin.on('error', () => {});
      socket.on('data', piece => imap.intercept?.(String(piece), socket) || session.stdin.write(piece));
      socket.on('close', () => session.stdin.end());
      session.stdout.pipe(socket);
    });
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const { port } = server.address() as AddressInfo;

  const imap: ImapTestServer = {
    settings: { imap_host: 'localhost', imap_port: String(port), imap_user: USER, imap_password: PASSWORD },
    maildir: join(home, 'mail'),
    async withClient(work) {
      const client = new ImapFlow({ host: 'localhost', port, secure: true, auth: { user: USER, pass: PASSWORD }, logger: false });
      await client.connect();
      try {
        return await work(client);
      } finally {
        await client.logout();
      }
    },
    async close() {
      server.close();
      for (const socket of sockets) socket.destroy();
      await Promise.all([...sessions].map(session => session.kill('SIGKILL') && once(session, 'exit')));
      rmSync(home, { recursive: true, force: true });
    },
  };
  return imap;
}
