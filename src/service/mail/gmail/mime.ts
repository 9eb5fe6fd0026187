import { randomBytes } from 'node:crypto';
import type { GmailOutgoing } from '../../../contract/mail.ts';
import { escapeHtml } from '../../../rules/values/text.ts';
import { isOneLine } from '../send.ts';

const HTML_TYPE = 'Content-Type: text/html; charset="UTF-8"';

const isAscii = (text: string) => !/\P{ASCII}/u.test(text);

/** A header's text as encoded words of RFC 2047, unless it is ASCII. Eleven characters keep a word within its 75. */
const encodedWords = (text: string, separator = '\r\n '): string =>
  isAscii(text)
    ? text
    : Array.from(text.matchAll(/.{1,11}/gsu), ([part]) => `=?UTF-8?B?${Buffer.from(part).toString('base64')}?=`).join(separator);

/** Only the display names of an address list may be encoded. */
async function encodedAddresses(list: string): Promise<string> {
  if (isAscii(list)) return list;
  const { default: parseAddresses } = await import('nodemailer/lib/addressparser');
  return parseAddresses(list, { flatten: true })
    .map(({ name, address }) => (name ? `${isAscii(name) ? JSON.stringify(name) : encodedWords(name)} <${address}>` : address))
    .join(', ');
}

function oneLine(field: string, value: unknown): string {
  const text = value ?? '';
  if (!isOneLine(text)) throw new Error(`The field "${field}" must be one line of text`);
  return text;
}

/** The message as RFC 5322 text with an HTML body. */
export async function buildMime(message: GmailOutgoing): Promise<string> {
  const addresses = (field: 'from' | 'to' | 'cc' | 'bcc') => encodedAddresses(oneLine(field, message[field]));
  const optional = (name: string, value: string) => (value ? [`${name}: ${value}`] : []);
  const headers = [
    ...optional('From', await addresses('from')),
    `To: ${await addresses('to')}`,
    ...optional('Cc', await addresses('cc')),
    ...optional('Bcc', await addresses('bcc')),
    `Subject: ${encodedWords(oneLine('subject', message.subject))}`,
    ...optional('In-Reply-To', oneLine('inReplyTo', message.inReplyTo)),
    ...optional('References', oneLine('references', message.references)),
    'MIME-Version: 1.0',
  ];
  const body = message.html || (message.text ? `<pre>${escapeHtml(message.text)}</pre>` : '');
  if (!message.attachments?.length) return [...headers, HTML_TYPE, '', body].join('\r\n');

  const boundary = `tsl_${randomBytes(8).toString('hex')}`;
  const part = (partHeaders: string[], content: string) => [`--${boundary}`, ...partHeaders, '', content, ''];
  const attachments = message.attachments.flatMap(({ filename, mimeType, dataBase64 }) => {
    const name = JSON.stringify(encodedWords(oneLine('filename', filename), ' '));
    const type = oneLine('mimeType', mimeType) || 'application/octet-stream';
    return part(
      [`Content-Type: ${type}; name=${name}`, 'Content-Transfer-Encoding: base64', `Content-Disposition: attachment; filename=${name}`],
      dataBase64,
    );
  });
  return [
    ...headers,
    `Content-Type: multipart/mixed; boundary="${boundary}"`,
    '',
    ...part([HTML_TYPE, `Content-Transfer-Encoding: ${isAscii(body) ? '7bit' : '8bit'}`], body),
    ...attachments,
    `--${boundary}--`,
    '',
  ].join('\r\n');
}
