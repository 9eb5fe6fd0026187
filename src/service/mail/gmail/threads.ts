import type { GmailMessage, GmailThreadSummary } from '../../../contract/mail.ts';

interface ApiPart {
  mimeType?: string;
  filename?: string;
  headers?: { name: string; value: string }[];
  body?: { data?: string; attachmentId?: string; size?: number };
  parts?: ApiPart[];
}

interface ApiMessage {
  id: string;
  threadId: string;
  labelIds?: string[];
  snippet?: string;
  payload?: ApiPart;
}

/** A thread as the Gmail API answers it. */
export interface ApiThread {
  id: string;
  snippet?: string;
  messages?: ApiMessage[];
}

function headersOf(message: ApiMessage | undefined) {
  const headers = new Map(message?.payload?.headers?.map(({ name, value }) => [name.toLowerCase(), value]));
  const header = (name: string) => headers.get(name) ?? '';
  return { from: header('from'), to: header('to'), cc: header('cc'), subject: header('subject') || '(no subject)', date: header('date') };
}

export function threadSummary({ id, snippet, messages = [] }: ApiThread): GmailThreadSummary {
  const last = messages.at(-1);
  const { from, subject, date } = headersOf(last);
  const unread = last?.labelIds?.includes('UNREAD') ?? false;
  return { id, count: messages.length, from, subject, date, snippet: last?.snippet || snippet || '', unread };
}

const depthFirst = (part: ApiPart): ApiPart[] => [part, ...(part.parts ?? []).flatMap(depthFirst)];

export function fullMessage(message: ApiMessage): GmailMessage {
  const parts = depthFirst(message.payload ?? {});
  const bodyOf = (type: string) =>
    parts.map(({ mimeType, body }) => (mimeType === type ? Buffer.from(body?.data ?? '', 'base64url').toString() : '')).join('');
  return {
    id: message.id,
    threadId: message.threadId,
    ...headersOf(message),
    labelIds: message.labelIds ?? [],
    text: bodyOf('text/plain'),
    html: bodyOf('text/html'),
    attachments: parts.flatMap(({ filename, mimeType = '', body }) =>
      filename && body?.attachmentId ? { id: body.attachmentId, filename, mimeType, size: body.size ?? 0 } : [],
    ),
  };
}
