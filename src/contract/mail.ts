import type { Row } from '../schema/tables.ts';
import { type Id, type Refusal, read, records, type Saved, write } from './operation.ts';

export type EmailAttachment =
  /** A file in the user-data folder, the projects' root folder or the temporary folder. */
  | { path: string; filename?: string }
  /** Text, or with `encoding` the bytes in base64. */
  | { content: string; encoding?: 'base64'; filename?: string; contentType?: string };

export interface EmailMessage {
  /** Each entry may itself be an address list with display names. */
  to: string | string[];
  cc?: string | string[];
  subject?: string;
  text?: string;
  /** A second name of `text`. */
  body?: string;
  html?: string;
  /** Only the first ten are sent. */
  attachments?: EmailAttachment[];
}

export interface SentEmail {
  messageId: string;
  /** The addresses that the server refused while it accepted others. */
  rejected?: string[];
}

export interface SmtpAccount {
  host: string;
  port: number;
  /** TLS from the first byte, in place of STARTTLS. */
  secure: boolean;
  user: string;
  pass: string;
}

interface ReportSchedule {
  /** "none", "weekly" or "monthly". */
  schedule: string;
  email: string;
}

export type ReportResult = ({ ok: true; sent: true } & Pick<SentEmail, 'rejected'>) | { ok: true; sent: false; reason: string };

export const mail = {
  sendEmail: write<(message: EmailMessage) => SentEmail>({ channel: 'email:send' }),
  /** The mask as `pass` stands for the stored password while host and user are the stored ones. */
  testSMTP: read<(account: SmtpAccount) => { ok: true }>({ channel: 'email:test-smtp' }),
  setReportSchedule: write<(report: ReportSchedule) => { ok: true }>({ channel: 'report:schedule-set' }),
  getReportSchedule: read<() => ReportSchedule & { lastSent: string | null }>({ channel: 'report:schedule-get' }),
  sendReportNow: write<() => ReportResult>({ channel: 'report:send-now' }),

  // No screen calls these.
  ...records('email_campaigns', {
    list: 'listEmailCampaigns',
    remove: 'deleteEmailCampaign',
    order: '-updated_at',
    channels: { list: 'email-campaigns:list', remove: 'email-campaigns:delete' },
  }),
  /** `recipients`: a list of `{ name, email }`, or its JSON text. */
  saveEmailCampaign: write<(campaign: Omit<Saved<'email_campaigns'>, 'recipients'> & { recipients?: unknown }) => { id: Id }>({
    channel: 'email-campaigns:save',
  }),
  dueEmailCampaigns: read<() => Row<'email_campaigns'>[]>({ channel: 'email-campaigns:due' }),
};

export interface ImapFolder {
  path: string;
  name: string;
  delimiter: string;
  flags: string[];
  /** An attribute of RFC 6154, such as `\Sent` or `\Trash`. */
  specialUse: string | null;
  subscribed: boolean;
}

export interface ImapMessageSummary {
  uid: number;
  seq: number;
  flags: string[];
  unread: boolean;
  size: number;
  /** When the message arrived. */
  date: string | null;
  from: string;
  to: string;
  subject: string;
}

export interface ImapMessage {
  ok: true;
  from: string;
  to: string;
  cc: string;
  subject: string;
  date: string | null;
  text: string;
  /** As the sender wrote it: never to be put into one of our own pages. */
  html: string;
  attachments: { filename?: string; size: number; contentType: string }[];
}

interface ImapListing {
  ok: true;
  folder: string;
  total: number;
  messages: ImapMessageSummary[];
}

/** A UID names a message only within its folder, which is "INBOX" unless given. */
interface ImapMessageRef {
  folder?: string;
  uid: number;
}

export const imap = {
  /** Tests the stored account. */
  test: read<() => { ok: true } | Refusal>(),
  listFolders: read<() => { ok: true; folders: ImapFolder[] }>(),
  listMessages: read<(options?: { folder?: string; limit?: number }) => ImapListing>(),
  /** Also marks the message as read. */
  getMessage: read<(message: ImapMessageRef) => ImapMessage | Refusal>(),
  mark: write<(message: ImapMessageRef & { seen: boolean }) => { ok: true }>(),
  /** `trashed` is false where the account has no trash folder: the message is then gone for good. */
  delete: write<(message: ImapMessageRef) => { ok: true; trashed: boolean }>(),
};

interface GmailStatus {
  ok: true;
  configured: boolean;
  connected: boolean;
  email: string | null;
}

export interface GmailThreadSummary {
  id: string;
  count: number;
  from: string;
  subject: string;
  date: string;
  snippet: string;
  unread: boolean;
}

export interface GmailAttachmentRef {
  id: string;
  filename: string;
  mimeType: string;
  size: number;
}

export interface GmailMessage {
  id: string;
  threadId: string;
  from: string;
  to: string;
  cc: string;
  subject: string;
  date: string;
  labelIds: string[];
  text: string;
  html: string;
  attachments: GmailAttachmentRef[];
}

export interface GmailOutgoing {
  from?: string;
  to?: string;
  cc?: string;
  bcc?: string;
  subject?: string;
  html?: string;
  text?: string;
  inReplyTo?: string;
  references?: string;
  /** The thread that the message joins. */
  threadId?: string;
  attachments?: { filename: string; mimeType?: string; dataBase64: string }[];
}

export const gmail = {
  status: read<() => GmailStatus>(),
  /** Waits for the sign-in in the system's browser. Without an OAuth client the error is "GMAIL_NOT_CONFIGURED". */
  connect: write<() => { ok: true; email: string | null } | Refusal>(),
  disconnect: write<() => { ok: true }>(),
  setConfig: write<(config: { clientId: string; clientSecret: string }) => { ok: true; configured: boolean }>(),

  // No screen calls these.
  send: write<(message: GmailOutgoing) => { ok: true }>(),
  profile: read<() => { ok: true; email: string; historyId: string; total: number }>(),
  listThreads: read<(options?: { q?: string; max?: number }) => { ok: true; threads: GmailThreadSummary[] }>(),
  getThread: read<(id: string) => { ok: true; id: string; messages: GmailMessage[] }>(),
  /** `data`: the bytes in base64url. */
  getAttachment: read<(attachment: { messageId: string; attachmentId: string }) => { ok: true; data: string }>(),
  modifyThread: write<(change: { id: string; add?: string[]; remove?: string[] }) => { ok: true }>(),
};
