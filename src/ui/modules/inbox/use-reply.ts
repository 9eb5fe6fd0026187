import { useState } from 'react';
import type { ImapMessage } from '../../../contract/mail.ts';
import { sendMail, useBusy, useUnsaved } from '../../kit/index.ts';
import { composeReply } from './rules.ts';

/** Holds the reply outside the reply box, so that closing the box neither loses the text nor allows a second send. */
export function useReply() {
  const [text, setText] = useState('');
  useUnsaved(text.trim() !== '', { companyWide: true });
  const [send, sending] = useBusy(async (message: ImapMessage, onSent: () => void) => {
    if (!(await sendMail(composeReply(message, text), { done: 'Reply sent', failed: 'Send failed' })).ok) return;
    setText('');
    onSent();
  });
  return { text, setText, send, sending };
}

export type ReplyDraft = ReturnType<typeof useReply>;
