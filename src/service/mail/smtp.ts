import type { SendMailOptions } from 'nodemailer';
import type { SentEmail, SmtpAccount } from '../../contract/mail.ts';
import { secretSetting, setting } from '../settings/store.ts';
import { throwExplained } from './connection-errors.ts';

const CONNECTION_TIMEOUT_MS = 10_000;
const INACTIVITY_TIMEOUT_MS = 15_000;
/** This port always uses implicit TLS, whatever the setting says. */
const SMTPS_PORT = 465;
const LOOPBACK = /^(localhost|127(\.\d{1,3}){3}|::1)$/i;

export const SMTP_NOT_CONFIGURED = 'SMTP not configured — go to Settings → Email to set up your server';

export const storedAccount = (): SmtpAccount => ({
  host: setting('smtp_host').trim(),
  port: Number.parseInt(setting('smtp_port'), 10) || 587,
  secure: ['1', 'true'].includes(setting('smtp_secure')),
  user: setting('smtp_user'),
  pass: secretSetting('smtp_pass'),
});

export const senderAddress = () => setting('smtp_from') || setting('smtp_user');

/** A client that opens one connection a call and closes it by itself. The library is loaded on first use. */
export async function smtpClient({ host, port, secure, user, pass }: SmtpAccount) {
  const { createTransport } = await import('nodemailer');
  return createTransport({
    host,
    port,
    secure: secure || port === SMTPS_PORT,
    // A man in the middle could strip STARTTLS and read the password.
    requireTLS: Boolean(user) && !LOOPBACK.test(host),
    auth: user ? { user, pass } : undefined,
    connectionTimeout: CONNECTION_TIMEOUT_MS,
    socketTimeout: INACTIVITY_TIMEOUT_MS,
    disableUrlAccess: true,
  });
}

/** Hands a finished message to the company's mail server, once. It checks nothing and writes no `email_log` row. */
export async function submit(message: Omit<SendMailOptions, 'from'>): Promise<SentEmail> {
  const account = storedAccount();
  if (!account.host) throw new Error(SMTP_NOT_CONFIGURED);
  const from = senderAddress();
  if (!from.includes('@')) throw new Error('Your mail has no sender — fill in the "From Address" in Settings → Email');
  const client = await smtpClient(account);
  let isHandedOver = false;
  client.use('stream', (mail, done) => {
    mail.message.processFunc(content => content.once('end', () => (isHandedOver = true)));
    done();
  });
  const { messageId, rejected } = await client.sendMail({ ...message, from }).catch(error => {
    // Without the server's answer nobody knows whether it took the message.
    throwExplained(error, isHandedOver && !error.responseCode ? '. The message may have arrived all the same.' : '');
  });
  return rejected.length > 0 ? { messageId, rejected: rejected.map(String) } : { messageId };
}
