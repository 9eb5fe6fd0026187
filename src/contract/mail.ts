import type { Row } from '../schema/tables.ts';
import { type Id, read, records, type Saved, write } from './operation.ts';

type Failed = { ok: false; error: string };

export const mail = {
  sendEmail: write<(message: unknown) => { messageId: string }>({ channel: 'email:send', later: true }),
  testSMTP: read<(server: { host: string; port: number; secure: boolean; user: string; pass: string }) => { ok: true }>({
    channel: 'email:test-smtp',
    later: true,
  }),
  setReportSchedule: write<(report: { schedule: string; email: string }) => { ok: true }>({ channel: 'report:schedule-set', later: true }),
  getReportSchedule: read<() => { schedule: string; email: string; lastSent: string }>({ channel: 'report:schedule-get', later: true }),
  sendReportNow: write<() => { ok: true }>({ channel: 'report:send-now', later: true }),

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

type InFolder = { folder?: string; uid: number };

export const imap = {
  test: read<() => { ok: true } | Failed>({ later: true }),
  listFolders: read<() => { ok: true; folders: unknown[] }>({ later: true }),
  listMessages: read<(options?: { folder?: string; limit?: number }) => { ok: true; folder: string; total: number; messages: unknown[] }>({
    later: true,
  }),
  getMessage: read<(message: InFolder) => unknown>({ later: true }),
  mark: write<(message: InFolder & { seen: boolean }) => { ok: true }>({ later: true }),
  delete: write<(message: InFolder) => { ok: true }>({ later: true }),
};

export const gmail = {
  status: read<() => { ok: true; configured: boolean; connected: boolean; email: string | null }>({ later: true }),
  connect: write<() => { ok: true; email: string } | Failed>({ later: true }),
  disconnect: write<() => { ok: true }>({ later: true }),
  listThreads: read<(options?: { q?: string; max?: number }) => { ok: true; threads: unknown[] }>({ later: true }),
  getThread: read<(id: string) => { ok: true; id: string; messages: unknown[] }>({ later: true }),
  /** `data`: the bytes in base64url. */
  getAttachment: read<(attachment: { messageId: string; attachmentId: string }) => { ok: true; data: string }>({ later: true }),
  modifyThread: write<(change: { id: string; add?: string[]; remove?: string[] }) => { ok: true }>({ later: true }),
  send: write<(message: unknown) => { ok: true }>({ later: true }),
  profile: read<() => { ok: true; email: string; historyId: string; total: number }>({ later: true }),
  setConfig: write<(config: { clientId: string; clientSecret: string }) => { ok: true; configured: boolean }>({ later: true }),
};
