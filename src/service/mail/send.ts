import { basename } from 'node:path';
import type { EmailMessage, mail, SentEmail } from '../../contract/mail.ts';
import type { Handlers } from '../../contract/operation.ts';
import { recordFailure } from '../core/errors.ts';
import { insertRow } from '../core/writer.ts';
import { assertAttachablePath } from '../files/paths.ts';
import { removeTemporary } from '../printing/documents.ts';
import { senderAddress, submit } from './smtp.ts';

const MAX_ATTACHMENTS = 10;

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
/** A line break in a header value would allow header injection. */
export const isOneLine = (value: unknown): value is string => typeof value === 'string' && !/[\r\n]/.test(value);
export const textOrNone = (value: unknown) => (typeof value === 'string' ? value : undefined);

function addressList(value: unknown, refusal: string): string[] {
  const entries: unknown[] = Array.isArray(value) ? value : value ? [value] : [];
  if (!entries.every(isOneLine)) throw new Error(refusal);
  return entries;
}

function attachmentPart(entry: unknown) {
  if (!isRecord(entry)) throw new Error('invalid_attachment');
  const filename = textOrNone(entry.filename);
  if (entry.path) {
    const path = assertAttachablePath(String(entry.path));
    return { path, filename: filename || basename(path) };
  }
  const content = textOrNone(entry.content);
  if (!content) throw new Error('attachment_requires_path_or_content');
  return {
    filename: filename || 'attachment',
    content: Buffer.from(content, entry.encoding === 'base64' ? 'base64' : 'utf8'),
    contentType: textOrNone(entry.contentType),
  };
}

const underWay = new Set<Promise<SentEmail>>();

/** Resolves when no message is being sent any more. */
export const mailsFinished = () => Promise.allSettled(underWay);

/**
 * Sends a message through the company's SMTP account and logs it. The message is built field by field: the mail library
 * has options that read any file or address, and none of them may come from a window.
 */
export function sendEmail(message: EmailMessage): Promise<SentEmail> {
  const sending = send(message).finally(() => underWay.delete(sending));
  underWay.add(sending);
  return sending;
}

async function send(message: EmailMessage): Promise<SentEmail> {
  if (!isRecord(message)) throw new Error('invalid_opts');
  const to = addressList(message.to, 'invalid_to');
  const cc = addressList(message.cc, 'invalid_cc');
  const { subject = '' } = message;
  if (!isOneLine(subject)) throw new Error('invalid_subject');
  const attachments = Array.isArray(message.attachments) ? message.attachments.slice(0, MAX_ATTACHMENTS).map(attachmentPart) : [];

  const sent = await submit({
    to,
    cc: cc.length > 0 ? cc : undefined,
    subject,
    text: textOrNone(message.text) ?? textOrNone(message.body),
    html: textOrNone(message.html),
    attachments,
  }).finally(() => {
    // They were made for this attempt; another one makes new files.
    for (const part of attachments) if (part.path) removeTemporary(part.path);
  });
  try {
    insertRow('email_log', {
      from_address: senderAddress(),
      to_addresses: to.join(','),
      cc_addresses: cc.join(',') || null,
      subject,
      status: 'sent',
      attachments: attachments.map(({ filename }) => filename).join(',') || null,
    });
  } catch (error) {
    // The mail was sent: reporting a failure would make the user send it again.
    recordFailure('email_log', error);
  }
  return sent;
}

export const emailSending: Handlers<typeof mail, 'sendEmail'> = { sendEmail };
