import { MAIL_PRESETS } from '../../data/mail/providers.ts';

/** The domain of an e-mail address in lower case; empty for a text that is no address. */
export const emailDomain = (text: string | null | undefined): string =>
  /^[^\s@]+@([^\s@]+\.[^\s@]+)$/.exec((text ?? '').trim().toLowerCase())?.[1] ?? '';

/** Whether a stored mail password would go to another server than the one that it was typed for. */
export const isOtherMailServer = (stored: string, host: string): boolean => stored.trim() !== '' && stored.trim() !== host.trim();

/** The IMAP and SMTP settings for an address at a well-known provider: everything but the password. */
export function mailPresetForEmail(email: string | null | undefined) {
  const domain = emailDomain(email);
  const provider = MAIL_PRESETS.find(({ domains }) => domains.includes(domain));
  if (!email || !provider) return null;
  const address = email.trim();
  return {
    name: provider.name,
    note: provider.note,
    settings: {
      imap_host: provider.imapHost,
      imap_port: 993,
      imap_tls: '1',
      imap_user: address,
      smtp_host: provider.smtpHost,
      smtp_port: provider.smtpPort,
      smtp_secure: provider.smtpPort === 465,
      smtp_user: address,
      smtp_from: address,
    },
  };
}
