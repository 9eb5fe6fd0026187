import type { EmailAttachment, EmailMessage } from '../../../contract/mail.ts';
import { api } from '../../api.ts';
import type { Outcome } from '../data/outcome.ts';
import { act, type Messages } from '../dialogs/act.tsx';
import { toast } from '../dialogs/toast.tsx';

export interface MailOptions extends Pick<Messages<unknown>, 'busy' | 'done' | 'failed'> {
  /** Makes the message's first attachment. When it throws, nothing is sent. */
  attach?(): Promise<EmailAttachment>;
}

/** Sends a message through the company's SMTP account and tells the user how it ended. The outcome holds the message id. */
export async function sendMail(message: EmailMessage, { attach, busy, done, failed }: MailOptions = {}): Promise<Outcome<string>> {
  const attachments = [...(message.attachments ?? [])];
  if (attach) {
    const attached = await act(attach, { busy, failed: error => `Email failed: ${error || 'unknown error'}` });
    if (!attached.ok) return attached;
    attachments.unshift(attached.value);
  }
  const sent = await act(() => api.sendEmail({ ...message, attachments }), {
    busy,
    done,
    failed: failed ?? 'Email failed — check SMTP settings in Settings → Email',
  });
  if (!sent.ok) return sent;
  const { messageId, rejected } = sent.value;
  if (rejected) toast.error(`The mail server refused ${rejected.join(', ')}. The other recipients got the message.`);
  return { ok: true, value: messageId };
}
