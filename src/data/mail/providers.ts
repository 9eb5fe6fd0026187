interface MailProvider {
  name: string;
  /** In lower case; compared whole. */
  domains: readonly string[];
  imapHost: string;
  smtpHost: string;
  /** 465 speaks TLS from the start, 587 upgrades the connection. */
  smtpPort: 465 | 587;
  note: string;
}

/** Outlook.com and its kin no longer take a password from other programs. */
export const OUTLOOK_DOMAINS = ['outlook.com', 'hotmail.com', 'hotmail.ca', 'live.com', 'live.ca', 'msn.com', 'office365.com'];

export const MAIL_PRESETS: readonly MailProvider[] = [
  {
    name: 'Gmail',
    domains: ['gmail.com', 'googlemail.com'],
    imapHost: 'imap.gmail.com',
    smtpHost: 'smtp.gmail.com',
    smtpPort: 587,
    note: 'Gmail requires an App Password (enable 2-Step Verification first).',
  },
  {
    name: 'Yahoo Mail',
    domains: ['yahoo.com', 'ymail.com', 'rocketmail.com'],
    imapHost: 'imap.mail.yahoo.com',
    smtpHost: 'smtp.mail.yahoo.com',
    smtpPort: 465,
    note: 'Yahoo requires an app password generated in Account Security.',
  },
  {
    name: 'iCloud Mail',
    domains: ['icloud.com', 'me.com', 'mac.com'],
    imapHost: 'imap.mail.me.com',
    smtpHost: 'smtp.mail.me.com',
    smtpPort: 587,
    note: 'iCloud requires an app-specific password from your Apple account site.',
  },
  {
    name: 'AOL Mail',
    domains: ['aol.com'],
    imapHost: 'imap.aol.com',
    smtpHost: 'smtp.aol.com',
    smtpPort: 465,
    note: 'AOL requires an app password generated in Account Security.',
  },
  {
    name: 'Zoho Mail',
    domains: ['zoho.com', 'zohomail.com'],
    imapHost: 'imap.zoho.com',
    smtpHost: 'smtp.zoho.com',
    smtpPort: 465,
    note: 'Use an app password if two-factor authentication is enabled.',
  },
];

export const GMAIL_APP_PASSWORDS = 'https://myaccount.google.com/apppasswords';
