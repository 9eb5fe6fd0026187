import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { type ParsedMail, simpleParser } from 'mailparser';
import { SMTPServer, type SMTPServerOptions } from 'smtp-server';

export interface SmtpTestServer {
  /** For `api.saveSettings`: the account with which the program sends through this server. */
  settings: Record<string, string>;
  /** Each message is here before the send that brought it has answered. `recipients` are those of the envelope. */
  received: (ParsedMail & { recipients: string[] })[];
  /** The user name of each attempt to sign in. */
  logins: string[];
  close(): Promise<void>;
}

const USER = 'office@contractor.example';
const PASSWORD = 'smtp-secret';

/** A real SMTP server on loopback. It checks the password and refuses every recipient whose address begins with "unknown". */
export async function startSmtpServer(options: SMTPServerOptions = {}): Promise<SmtpTestServer> {
  const received: SmtpTestServer['received'] = [];
  const logins: string[] = [];
  const server = new SMTPServer({
    disabledCommands: ['STARTTLS'],
    allowInsecureAuth: true,
    disableReverseLookup: true,
    closeTimeout: 100,
    onAuth({ username = '', password }, _session, done) {
      logins.push(username);
      if (username === USER && password === PASSWORD) done(null, { user: username });
      else done(new Error('Wrong user name or password'));
    },
    onRcptTo: ({ address }, _session, done) => done(address.startsWith('unknown') ? new Error('No such mailbox') : null),
    onData(stream, { envelope }, done) {
      const recipients = envelope.rcptTo.map(({ address }) => address);
      simpleParser(stream).then(mail => {
        received.push({ ...mail, recipients });
        done();
      }, done);
    },
    ...options,
  });
  // A client that hangs up is no failure of the server.
  server.on('error', () => {});
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const { port } = server.server.address() as AddressInfo;
  return {
    settings: {
      smtp_host: '127.0.0.1',
      smtp_port: String(port),
      smtp_secure: options.secure ? '1' : '0',
      smtp_user: USER,
      smtp_pass: PASSWORD,
    },
    received,
    logins,
    close: () => new Promise(resolve => server.close(() => resolve())),
  };
}
