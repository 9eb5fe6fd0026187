import type { EmailMessage, ImapMessage, ImapMessageSummary } from '../../../contract/mail.ts';
import { exactDateAndTime, shortClockTime, shortDate, toIsoDate } from '../../../rules/values/dates.ts';
import { searchable } from '../../../rules/values/values.ts';

export const isMailSetupError = (error: string) => /not configured|host|user|password/i.test(error);

export const matchesSearch = ({ from, subject, to }: ImapMessageSummary, search: string) =>
  searchable(`${from} ${subject} ${to}`).includes(searchable(search.trim()));

/** The time for today's messages, else the day. */
export function formatMessageDate(text: string | null, now: Date): string {
  if (!text) return '';
  const date = new Date(text);
  if (toIsoDate(date) === toIsoDate(now)) return shortClockTime(date);
  return `${shortDate(date)}${date.getFullYear() === now.getFullYear() ? '' : ` ${date.getFullYear()}`}`;
}

export function composeReply(
  { from, subject, date, text }: Pick<ImapMessage, 'from' | 'subject' | 'date' | 'text'>,
  reply: string,
): EmailMessage {
  const quoted = text.split(/\r?\n/).map(line => `> ${line}`);
  return {
    // The last pair of brackets: earlier ones belong to the display name.
    to: from.match(/(?<=<)[^<>]+(?=>)/g)?.at(-1) ?? from,
    subject: (subject.startsWith('Re:') ? subject : `Re: ${subject}`).replace(/[\r\n]+/g, ' '),
    text: [reply, '', '---', `On ${date ? exactDateAndTime(date) : '?'}, ${from} wrote:`, '', ...quoted].join('\n'),
  };
}
