import type { mail, SmtpAccount } from '../../contract/mail.ts';
import type { Handlers } from '../../contract/operation.ts';
import { SECRET_MASK } from '../../rules/values/secrets.ts';
import { throwExplained } from './connection-errors.ts';
import { isOneLine, isRecord, textOrNone } from './send.ts';
import { smtpClient, storedAccount } from './smtp.ts';

const PORTS = [25, 465, 587, 2525];
const DNS_NAME = /^[a-z0-9]([a-z0-9.-]*[a-z0-9])?$/i;
/** Every way to write an IPv4 address ends in a label without a letter, or in a hexadecimal number. */
const ADDRESS_LABEL = /(^|\.)([^a-z.]*|0x[0-9a-f]+)$/i;
const PRIVATE_NAME = /^(localhost|localhost\.localdomain|ip6-localhost|ip6-loopback|broadcasthost)$|\.(local|internal|lan)$/i;

/** The test connects to whatever was typed, so it must not serve to probe this computer or its network. */
function assertPublicServer({ host, port }: SmtpAccount): void {
  if (!host) throw new Error('SMTP host is required');
  if (/[\s/\\@?#]/.test(host)) throw new Error('SMTP host contains invalid characters');
  if (!DNS_NAME.test(host) || ADDRESS_LABEL.test(host)) throw new Error('SMTP host must be a public DNS hostname (no raw IPs)');
  if (PRIVATE_NAME.test(host)) throw new Error('SMTP host is not reachable from this app');
  if (!PORTS.includes(port)) throw new Error('SMTP port must be 25, 465, 587, or 2525');
}

/** The account as typed, with the stored password in place of its mask. That password goes to no other server or user. */
export function accountToTest(config: unknown): SmtpAccount {
  if (!isRecord(config)) throw new Error('invalid_config');
  const account = {
    host: textOrNone(config.host)?.trim() ?? '',
    port: Number(config.port),
    secure: Boolean(config.secure),
    user: textOrNone(config.user) ?? '',
    pass: textOrNone(config.pass) ?? '',
  };
  assertPublicServer(account);
  if (!isOneLine(account.user + account.pass)) throw new Error('SMTP credentials contain invalid characters');
  if (account.pass !== SECRET_MASK) return account;
  const stored = storedAccount();
  if (account.host !== stored.host || account.user !== stored.user) throw new Error('Type the password to test a changed account');
  return { ...account, pass: stored.pass };
}

export const smtpCheck: Handlers<typeof mail, 'testSMTP'> = {
  async testSMTP(config) {
    const client = await smtpClient(accountToTest(config));
    await client.verify().catch(throwExplained);
    return { ok: true };
  },
};
