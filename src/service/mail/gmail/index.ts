import type { GmailThreadSummary, gmail } from '../../../contract/mail.ts';
import type { Handlers } from '../../../contract/operation.ts';
import { SECRET_MASK } from '../../../rules/values/secrets.ts';
import { inTransaction } from '../../core/database.ts';
import { errorText } from '../../core/errors.ts';
import { setSetting } from '../../settings/store.ts';
import { fetchReply, requestTo } from '../../web-services/services.ts';
import { buildMime } from './mime.ts';
import { accessToken, clientId, connect } from './oauth.ts';
import { type ApiThread, fullMessage, threadSummary } from './threads.ts';
import { currentTokens, forgetTokens, reloadTokens } from './tokens.ts';

/** Long enough to upload a message with its attachments. */
const API_TIMEOUT_MS = 120_000;
const SUMMARY_QUERY = 'format=metadata&metadataHeaders=From&metadataHeaders=Subject&metadataHeaders=Date';

/** A request about the connected account: a GET, or with a body a POST. */
async function callApi<Reply>(path: string, body?: object): Promise<Reply> {
  const headers = { authorization: `Bearer ${await accessToken()}` };
  const init = body
    ? { method: 'POST', headers: { ...headers, 'content-type': 'application/json' }, body: JSON.stringify(body) }
    : { headers };
  const reply = await fetchReply(requestTo('gmail', `/gmail/v1/users/me${path}`), init, API_TIMEOUT_MS);
  if (!reply.ok) throw new Error(`Gmail API ${reply.status}`);
  return (await reply.json()) as Reply;
}

const threadPath = (id: string) => `/threads/${encodeURIComponent(id)}`;

/** The first page of what happened since a history id. After `needsFullSync` the caller reads everything again. */
export async function changesSince(startHistoryId: string | number) {
  try {
    const query = new URLSearchParams({ startHistoryId: String(startHistoryId) });
    const { historyId, history = [] } = await callApi<{ historyId: string; history?: object[] }>(`/history?${query}`);
    return { ok: true as const, historyId, history };
  } catch (error) {
    return { ok: false as const, error: errorText(error), needsFullSync: errorText(error).includes('404') };
  }
}

export const gmailService: Handlers<typeof gmail> = {
  status: () => ({
    ok: true,
    configured: Boolean(clientId()),
    connected: Boolean(currentTokens()?.refresh_token),
    email: currentTokens()?.email ?? null,
  }),
  connect,
  disconnect() {
    forgetTokens();
    return { ok: true };
  },
  setConfig(config) {
    inTransaction(() => {
      setSetting('gmail_client_id', config.clientId?.trim());
      if (config.clientSecret !== SECRET_MASK) setSetting('gmail_client_secret', config.clientSecret?.trim());
    });
    reloadTokens();
    return { ok: true, configured: Boolean(clientId()) };
  },

  async listThreads(options) {
    const query = new URLSearchParams({ q: options?.q ?? 'in:inbox', maxResults: String(Math.min(options?.max ?? 25, 100)) });
    const listed = await callApi<{ threads?: ApiThread[] }>(`/threads?${query}`);
    const threads: GmailThreadSummary[] = [];
    // One at a time, to stay within the API's rate limit.
    for (const thread of listed.threads ?? []) {
      const details = await callApi<ApiThread>(`${threadPath(thread.id)}?${SUMMARY_QUERY}`).catch(() => undefined);
      if (details) threads.push(threadSummary({ ...thread, ...details }));
    }
    return { ok: true, threads };
  },
  async getThread(id) {
    const { messages = [] } = await callApi<ApiThread>(`${threadPath(id)}?format=full`);
    return { ok: true, id: String(id), messages: messages.map(fullMessage) };
  },
  async getAttachment({ messageId, attachmentId }) {
    const path = `/messages/${encodeURIComponent(messageId)}/attachments/${encodeURIComponent(attachmentId)}`;
    return { ok: true, data: (await callApi<{ data: string }>(path)).data };
  },
  async modifyThread({ id, add = [], remove = [] }) {
    await callApi(`${threadPath(id)}/modify`, { addLabelIds: add, removeLabelIds: remove });
    return { ok: true };
  },
  async send(message) {
    const mime = await buildMime({ ...message, from: message.from || currentTokens()?.email || undefined });
    await callApi('/messages/send', { raw: Buffer.from(mime).toString('base64url'), threadId: message.threadId || undefined });
    return { ok: true };
  },
  async profile() {
    const profile = await callApi<{ emailAddress: string; historyId: string; messagesTotal: number }>('/profile');
    return { ok: true, email: profile.emailAddress, historyId: profile.historyId, total: profile.messagesTotal };
  },
};
