import type { Bid } from '../../../../contract/bids.ts';
import { choice, date, type Field, Fields, FormDialog, option, text, time, useForm } from '../../../kit/index.ts';
import type { KeyDetails } from './rules.ts';

type Details = KeyDetails & { id: number };

const BID_BONDS = [
  option('10%', '10% of Bid Price'),
  option('5%', '5% of Bid Price'),
  option('None', 'No Bid Bond Required'),
  option('Certified Cheque'),
];

const FIELDS: Field<Details>[] = [
  text('title', 'Document Title', { required: 'Document title required', placeholder: 'e.g. Bid Document — 123 Main St EIFS', wide: true }),
  text('projectName', 'Project Name', { placeholder: 'Project name' }),
  text('client', 'Client / GC Name', { placeholder: 'General Contractor' }),
  text('location', 'Project Location / Address', { placeholder: '123 Main St, Toronto, ON', wide: true }),
  date('dueDate', 'Bid Due Date'),
  time('dueTime', 'Bid Due Time'),
  choice('bidBond', 'Bid Bond Required', () => BID_BONDS),
  text('contact', 'Contact Name', { placeholder: 'Site contact name' }),
  text('companyAddress', 'Contractor Address', { placeholder: 'Your company address', wide: true }),
];

export function NewDocumentDialog({ bid, close }: { bid: Bid | undefined; close: (details?: Partial<KeyDetails>) => void }) {
  const form = useForm<Details>(
    {
      title: bid?.project_name ? `Bid Submission — ${bid.project_name}` : '',
      projectName: bid?.project_name ?? '',
      client: bid?.client ?? '',
      location: bid?.location ?? '',
      dueDate: bid?.bid_due_date ?? '',
      dueTime: '14:00',
      bidBond: '10%',
    },
    {
      fields: FIELDS,
      closed: close,
      async save(details) {
        close(details);
        return { ok: true, value: { id: 0 } };
      },
    },
  );
  return (
    <FormDialog form={form} title="New Bid Document" saveLabel="Create Document" saveDisabled={!form.draft.title?.trim()}>
      <div className="stack">
        <p className="quiet">Fill in the key details — the template will be pre-populated</p>
        <Fields form={form} of={FIELDS} />
      </div>
    </FormDialog>
  );
}
