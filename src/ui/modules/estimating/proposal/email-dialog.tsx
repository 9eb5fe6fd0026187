import { FileText, Paperclip, X } from 'lucide-react';
import { useState } from 'react';
import type { SentEmail } from '../../../../contract/mail.ts';
import { plural, randomToken } from '../../../../rules/values/text.ts';
import { sumOf } from '../../../../rules/values/values.ts';
import {
  ActionButton,
  act,
  Badge,
  FormField,
  html,
  Input,
  Modal,
  sendMail,
  sizeText,
  Textarea,
  toast,
  useBusy,
  useUnsaved,
} from '../../../kit/index.ts';
import { PickFiles } from './pick-files.tsx';
import type { coveringMail } from './rules.ts';

const MOST_BYTES = 15 * 1024 * 1024;
/** With the proposal itself, the ten attachments that a mail can have. */
const MOST_DOCUMENTS = 9;
const ATTACHABLE = '.pdf,.doc,.docx,.xls,.xlsx,.png,.jpg,.jpeg,.gif,.webp,.zip,.dwg,.txt,.csv,.html';

interface ExtraDocument {
  id: string;
  filename: string;
  contentType: string;
  size: number;
  /** In base64. */
  content: string;
}

function readDocument(file: File): Promise<ExtraDocument> {
  return new Promise((resolve, reject) => {
    if (file.size > MOST_BYTES) throw new Error(`${file.name} is larger than 15 MB`);
    if (file.size === 0) throw new Error(`${file.name} is empty`);
    const reader = new FileReader();
    reader.onerror = () => reject(reader.error ?? new Error('read_failed'));
    reader.onload = () =>
      resolve({
        id: randomToken(),
        filename: file.name,
        contentType: file.type || 'application/octet-stream',
        size: file.size,
        content: String(reader.result).split(',').at(-1)!,
      });
    reader.readAsDataURL(file);
  });
}

interface AttachmentsProps {
  proposalName: string;
  documents: ExtraDocument[];
  onChange: (change: (documents: ExtraDocument[]) => ExtraDocument[]) => void;
}

function Attachments({ proposalName, documents, onChange }: AttachmentsProps) {
  const total = sumOf(documents, ({ size }) => size);
  const slots = MOST_DOCUMENTS - documents.length;
  async function add(files: File[]) {
    const read = await act(() => Promise.all(files.map(readDocument)), { failed: 'Could not attach one or more files' });
    if (!read.ok) return;
    onChange(before => [...before, ...read.value].slice(0, MOST_DOCUMENTS));
    const leftOut = files.slice(slots).map(file => file.name);
    if (leftOut.length > 0) toast.error(`No slot left for ${leftOut.join(', ')}`);
  }
  return (
    <>
      <div className="line">
        <h3>Attachments</h3>
        <span className={total > MOST_BYTES ? 'grow strong text-red' : 'grow quiet'}>
          {documents.length > 0 && `${plural(documents.length, 'file')} · ${sizeText(total)} / 15 MB · ${plural(slots, 'slot')} left`}
        </span>
        <PickFiles label="Add document" icon={<Paperclip />} accept={ATTACHABLE} multiple disabled={slots === 0} onPick={add} />
      </div>
      <div className="rows">
        <div>
          <FileText />
          <span className="grow cut">{proposalName}</span>
          <Badge tone="green">auto-included</Badge>
        </div>
        {documents.map(({ id, filename, size }) => (
          <div key={id}>
            <Paperclip />
            <span className="grow cut">{filename}</span>
            <span className="quiet">{sizeText(size)}</span>
            <ActionButton
              iconOnly
              label="Remove attachment"
              icon={<X />}
              run={() => onChange(before => before.filter(other => other.id !== id))}
            />
          </div>
        ))}
        {documents.length === 0 && (
          <p className="quiet">
            No extra documents attached. Click "Add document" to attach PDFs, drawings, or supporting files (max 15 MB each, 10 total).
          </p>
        )}
      </div>
    </>
  );
}

export type SentProposal = { to: string } & Pick<SentEmail, 'rejected'>;

interface EmailDialogProps {
  start: ReturnType<typeof coveringMail>;
  /** For a mail whose subject was emptied. */
  fallbackSubject: string;
  proposal: { filename: string; content: string };
  /** With the recipients that the mail reached, and those that the server refused. */
  close: (sent?: SentProposal) => void;
}

export function EmailDialog({ start, fallbackSubject, proposal, close }: EmailDialogProps) {
  const [mail, setMail] = useState(start);
  const [documents, setDocuments] = useState<ExtraDocument[]>([]);
  const mayDiscard = useUnsaved(mail !== start || documents.length > 0);
  const to = mail.to.trim();
  const [send, sending] = useBusy(async () => {
    if (!to) return toast.error('Enter a recipient email address');
    const sent = await sendMail(
      {
        to,
        cc: mail.cc.trim() || undefined,
        subject: mail.subject.trim() || fallbackSubject,
        text: mail.text,
        html: String(
          html`<div style="font-family:Arial,sans-serif;font-size:11pt;line-height:1.55;white-space:pre-wrap">${mail.text}</div>`,
        ),
        attachments: [
          { ...proposal, contentType: 'text/html' },
          ...documents.map(({ filename, content, contentType }) => ({ filename, content, contentType, encoding: 'base64' as const })),
        ],
      },
      { busy: 'Sending email…', failed: 'Send failed (check SMTP in Settings)' },
    );
    if (!sent.ok) return;
    const { rejected, reached } = sent.value;
    close({ to: rejected ? reached.join(', ') : to, rejected });
  });
  const cancel = async () => !sending && (await mayDiscard()) && close();
  const bind = (name: keyof typeof mail) => ({
    value: mail[name],
    onChange: (event: { target: { value: string } }) => setMail({ ...mail, [name]: event.target.value }),
  });
  return (
    <Modal
      size="lg"
      title="Send Proposal"
      onClose={cancel}
      onConfirm={send}
      confirmDisabled={sending}
      footer={
        <>
          <ActionButton label="Cancel" disabled={sending} run={cancel} />
          <ActionButton tone="main" label={sending ? 'Sending…' : 'Send Email'} disabled={sending || !to} run={send} />
        </>
      }
    >
      <div className="proposal-dialog stack">
        <div className="columns">
          <FormField label="To" hint="Defaults to the project's client email (set on Project Setup).">
            <Input type="email" placeholder="client@example.com" {...bind('to')} />
          </FormField>
          <FormField label="Cc (optional)">
            <Input type="email" placeholder="office@example.com" {...bind('cc')} />
          </FormField>
        </div>
        <FormField label="Subject">
          <Input {...bind('subject')} />
        </FormField>
        <FormField label="Message">
          <Textarea rows={8} autoGrow={false} {...bind('text')} />
        </FormField>
        <Attachments proposalName={proposal.filename} documents={documents} onChange={setDocuments} />
      </div>
    </Modal>
  );
}
