import { useState } from 'react';
import type { ImapMessage } from '../../../contract/mail.ts';
import { sendMail, useBusy, useUnsaved } from '../../kit/index.ts';
import { composeReply } from './rules.ts';

/** Also finds the message again after it was moved to another folder, where it has another UID. */
const keyOf = ({ date, from, subject }: ImapMessage) => `${date} ${from} ${subject}`;

/**
 * Holds the replies outside the reply box, so that closing the box neither loses the text nor allows a second send. Each text stays
 * with its message: it must not go to the sender of another one.
 */
export function useReply() {
  const [texts, setTexts] = useState<Record<string, string>>({});
  useUnsaved(
    Object.values(texts).some(text => text.trim() !== ''),
    { companyWide: true },
  );
  const textFor = (message: ImapMessage) => texts[keyOf(message)] ?? '';
  const setText = (message: ImapMessage, text: string) => setTexts(all => ({ ...all, [keyOf(message)]: text }));
  const [send, sending] = useBusy(async (message: ImapMessage, onSent: () => void) => {
    if (!(await sendMail(composeReply(message, textFor(message)), { done: 'Reply sent', failed: 'Send failed' })).ok) return;
    setText(message, '');
    onSent();
  });
  return { textFor, setText, send, sending };
}

export type ReplyDraft = ReturnType<typeof useReply>;
