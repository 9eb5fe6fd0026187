import { Printer } from 'lucide-react';
import { DISPLAY_NAME } from '../../../data/product.ts';
import { plural } from '../../../rules/values/text.ts';
import { sumOf } from '../../../rules/values/values.ts';
import {
  ActionButton,
  block,
  type Column,
  choices,
  deliver,
  FormField,
  Input,
  Modal,
  type Project,
  page,
  refuseIncompleteDate,
  StatusBadge,
  Table,
  Textarea,
  useAppContext,
  useUnsaved,
} from '../../kit/index.ts';
import { type Category, categoryStatus } from './handover-rules.ts';

const STATUSES = choices({ Complete: 'green', Pending: 'yellow', 'Not Started': 'gray', Active: 'blue', Expired: 'red' });

export const HandoverStatusPill = ({ status }: { status?: string | null }) => <StatusBadge status={status || 'Unknown'} of={STATUSES} />;

interface DialogProps {
  project: Project;
  categories: Category[];
  onClose: () => void;
}

const SUMMARY: Column<Category>[] = [
  { key: 'label', label: 'Category' },
  { label: 'Documents', value: ({ items }) => items.length, align: 'right' },
  { label: 'Status', value: categoryStatus, show: category => <HandoverStatusPill status={categoryStatus(category)} /> },
];

export function HandoverSummaryDialog({ project, categories, percent, onClose }: DialogProps & { percent: number }) {
  const { settings } = useAppContext();
  const completion = `Overall handover completion: ${percent}%`;
  const print = () => {
    const title = `${project.name || 'Project'} — Handover Summary (${percent}% complete)`;
    onClose();
    return deliver(page({ title, project, settings }, [block.paragraph(completion), block.table(SUMMARY, categories)]), 'preview');
  };
  return (
    <Modal
      title="Handover Package Summary"
      onClose={onClose}
      footer={
        <>
          <ActionButton label="Close" run={onClose} />
          <ActionButton tone="main" label="Print" icon={<Printer />} run={print} />
        </>
      }
    >
      <div className="closeout">
        <header>
          <div>
            <h3>{project.name}</h3>
            <p className="quiet">{completion}</p>
          </div>
          <strong className={percent >= 100 ? 'percent text-green' : 'percent'}>{percent}%</strong>
        </header>
        <Table label="Handover Package Summary" columns={SUMMARY} data={categories} />
      </div>
    </Modal>
  );
}

export interface Letter {
  recipient: string;
  company: string;
  date: string;
  subject: string;
  notes: string;
}

function letterParagraphs({ recipient, company, date, subject, notes }: Letter, categories: Category[]): string[] {
  const enclosed = categories.filter(({ items }) => items.length > 0);
  return [
    `Date: ${date}\nTo: ${recipient}${company && `, ${company}`}\nRe: ${subject} — Project Handover Transmittal`,
    [
      `Enclosed Documents (${sumOf(enclosed, ({ items }) => items.length)} items):`,
      ...enclosed.map(({ label, items }) => `• ${label} — ${plural(items.length, 'document')}`),
    ].join('\n'),
    notes,
    'Please acknowledge receipt of the above documents. Contact our office with any questions.',
  ].filter(Boolean);
}

export function TransmittalLetterDialog({
  categories,
  letter,
  onChange,
  onClose,
}: Omit<DialogProps, 'project'> & { letter: Letter; onChange: (letter: Letter) => void }) {
  const { settings } = useAppContext();
  useUnsaved(Boolean(letter.recipient || letter.company || letter.notes));
  const sender = settings.company_name || DISPLAY_NAME;
  const paragraphs = letterParagraphs(letter, categories);
  const bound = (key: keyof Letter) => ({
    value: letter[key],
    onChange: (event: { target: { value: string } }) => onChange({ ...letter, [key]: event.target.value }),
  });
  const print = () => {
    if (refuseIncompleteDate()) return;
    onClose();
    return deliver(
      page({ title: 'Transmittal Letter', settings, head: block.heading(sender), footer: false }, paragraphs.map(block.paragraph)),
      'preview',
    );
  };
  return (
    <Modal
      title="Transmittal Letter"
      onClose={onClose}
      footer={
        <>
          <ActionButton label="Cancel" run={onClose} />
          <ActionButton tone="main" label="Print / Save" icon={<Printer />} run={print} />
        </>
      }
    >
      <div className="fields">
        <FormField label="To (Recipient Name)" required>
          <Input placeholder="Jane Smith" {...bound('recipient')} />
        </FormField>
        <FormField label="Company">
          <Input placeholder="Owner Company" {...bound('company')} />
        </FormField>
        <FormField label="Date">
          <Input type="date" {...bound('date')} />
        </FormField>
        <FormField label="Re: (Project)">
          <Input placeholder="Project name" {...bound('subject')} />
        </FormField>
        <FormField label="Additional Notes" wide>
          <Textarea rows={2} placeholder="Any additional remarks…" {...bound('notes')} />
        </FormField>
      </div>
      <article className="card padded stack">
        <h2>{sender}</h2>
        {paragraphs.map((paragraph, index) => (
          <p key={index} className="lines-kept">
            {paragraph}
          </p>
        ))}
      </article>
    </Modal>
  );
}
