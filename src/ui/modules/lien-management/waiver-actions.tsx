import { isEmail } from '../../../rules/values/text.ts';
import { api } from '../../api.ts';
import {
  act,
  appContext,
  type Check,
  deliver,
  type Field,
  Fields,
  FormDialog,
  pdfAttachment,
  sendMail,
  showDialog,
  text,
  useForm,
} from '../../kit/index.ts';
import { type LienWaiver, lienWaiverDocument, type PrintedWaiver, waiverAmount, waiverText } from './waiver-document.ts';

type Answers = Partial<LienWaiver>;

interface Questions {
  title: string;
  button: string;
  start?: Answers;
  message?: string;
  fields: Field<LienWaiver>[];
  checks: Check<LienWaiver, unknown>[];
}

function QuestionsDialog({
  title,
  button,
  start = {},
  message,
  fields,
  checks,
  close,
}: Questions & { close: (answers?: Answers) => void }) {
  const form = useForm<LienWaiver>(start, {
    fields,
    checks,
    save: async answers => {
      close(answers);
      return { ok: true, value: { id: 0 } };
    },
    closed: close,
  });
  return (
    <FormDialog form={form} size="sm" title={title} saveLabel={button}>
      <div className="stack">
        {message && <p>{message}</p>}
        <Fields form={form} of={fields} />
      </div>
    </FormDialog>
  );
}

const ask = (questions: Questions) => showDialog<Answers>(close => <QuestionsDialog {...questions} close={close} />);

const ADDRESS: Questions = {
  title: 'Send Waiver',
  button: 'Send',
  message: 'Enter the payer email address to send the lien waiver.',
  fields: [text('payer_email', 'Email', { type: 'email' })],
  checks: [[({ payer_email }) => isEmail(payer_email ?? ''), 'Enter a valid email']],
};

const SIGNATURE: Questions = {
  title: 'Capture Signature',
  button: 'Sign',
  fields: [
    text('signed_by_name', 'Signatory full name', { required: 'Name required' }),
    text('signed_by_role', 'Signatory role (e.g. President, Foreman)'),
  ],
  checks: [],
};

const save = ({ id, project_id }: LienWaiver, changes: Answers) => api.saveLienWaiver({ id, project_id, ...changes });

export const markWaiver = (waiver: LienWaiver, status: 'sent' | 'signed' | 'received', more?: Answers) =>
  act(() => save(waiver, { status, [`${status}_at`]: new Date().toISOString(), ...more }), {
    done: `Waiver marked as ${status}`,
    failed: error => `Could not save waiver status: ${error || 'save failed'}`,
  });

function printed(waiver: LienWaiver): PrintedWaiver {
  const { project = {}, settings } = appContext();
  return { waiver, project, settings };
}

export const printWaiver = (waiver: LienWaiver) => deliver(lienWaiverDocument(printed(waiver)), 'preview');

/** The address is stored before the mail goes, so that a second try starts with it and can correct it. */
async function addressOf(waiver: LienWaiver): Promise<string | undefined> {
  const payer_email = (await ask({ ...ADDRESS, start: { payer_email: waiver.payer_email } }))?.payer_email;
  if (!payer_email) return undefined;
  const stored = await act(() => save(waiver, { payer_email }), { failed: 'Could not save lien waiver — email NOT sent' });
  return stored.ok ? payer_email : undefined;
}

export async function sendWaiver(waiver: LienWaiver): Promise<void> {
  const paper = printed(waiver);
  const to = await addressOf(waiver);
  if (!to) return;
  const document = lienWaiverDocument(paper);
  const message = {
    to,
    subject: `Lien Waiver — ${paper.project.name} — ${waiverAmount(waiver)}`,
    text: `Please find the attached lien waiver for review and signature.\n\n${waiverText(paper)}`,
    html: document,
  };
  const sent = await sendMail(message, {
    attach: () => pdfAttachment(document),
    done: `Sent to ${to}`,
    failed: 'Email failed — configure SMTP in Settings',
  });
  if (sent.ok) await markWaiver(waiver, 'sent');
}

export async function signWaiver(waiver: LienWaiver): Promise<void> {
  const answers = await ask(SIGNATURE);
  if (!answers) return;
  const [signed_by_name, signed_by_role] = [answers.signed_by_name, answers.signed_by_role ?? ''];
  const signature_data = [signed_by_name, signed_by_role, new Date().toISOString()].join('|');
  await markWaiver(waiver, 'signed', { signed_by_name, signed_by_role, signature_data });
}
