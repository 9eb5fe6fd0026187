import { FileUp } from 'lucide-react';
import { useState } from 'react';
import type { Row } from '../../../schema/tables.ts';
import { api } from '../../api.ts';
import {
  ActionButton,
  act,
  appContext,
  Banner,
  chooseFile,
  date,
  extractPdfText,
  type Field,
  Fields,
  isPdfFile,
  Modal,
  text,
  toast,
  useBusy,
  useDrop,
  useForm,
} from '../../kit/index.ts';
import { type CertificateFields, matchCertificateFields } from './certificate.ts';

const PAGES_READ = 4;
const RAW_TEXT_SHOWN = 1200;

const extractCertificateText = async (file: File) => `${await extractPdfText(file, PAGES_READ)}\n`;

type Reviewed = CertificateFields & { id: number };

const FIELDS: Field<Reviewed>[] = [
  text('insuredName', 'Named Insured (from PDF)', { placeholder: 'Company name on policy', wide: true }),
  text('insurer', 'Insurer / Company', { placeholder: 'e.g. Northern Shield Insurance' }),
  text('policyNumber', 'Policy Number', { placeholder: 'Policy #' }),
  date('expiryDate', 'Expiry Date', { required: 'Expiry date is required' }),
  text('generalLiabilityLimit', 'GL Limit', { placeholder: 'e.g. 2,000,000' }),
];

interface ScannerProps {
  sub: Row<'subcontractors'>;
  onClose: () => void;
}

const titleFor = (sub: ScannerProps['sub']) => `AI COI Scanner — ${sub.company_name ?? ''}`;

function DropZone({ sub, onClose, onRead }: ScannerProps & { onRead: (text: string) => void }) {
  const [scan, scanning] = useBusy(async (file: File | undefined) => {
    if (!file) return;
    if (file.type !== 'application/pdf' && !isPdfFile(file.name)) return toast.error('Please upload a PDF file');
    const read = await act(() => extractCertificateText(file), { failed: () => 'Could not read PDF — try a text-based (not scanned) PDF' });
    if (read.ok) onRead(read.value);
  });
  const [over, dropListeners] = useDrop(([file]) => scan(file));
  return (
    <Modal title={titleFor(sub)} onClose={onClose}>
      <button
        type="button"
        autoFocus
        className={`insurance drop ${over ? 'over' : ''}`}
        onClick={async () => scan(await chooseFile('.pdf,application/pdf'))}
        {...dropListeners}
      >
        <FileUp aria-hidden="true" />
        <strong>{scanning ? 'Scanning PDF…' : 'Drop COI PDF here or click to browse'}</strong>
        <span className="small">Text-based PDFs only · ACORD 25 / ACORD 28 supported</span>
      </button>
    </Modal>
  );
}

function Review({ sub, rawText, onClose, onRescan }: ScannerProps & { rawText: string; onRescan: () => void }) {
  const [found] = useState(() => matchCertificateFields(rawText, appContext().settings));
  const form = useForm<Reviewed>(found, {
    fields: FIELDS,
    closed: onClose,
    // Fields that were not found on the certificate keep their stored value.
    save: ({ insurer, policyNumber, expiryDate }) =>
      act(
        () =>
          api.saveSubcontractor({
            id: sub.id,
            project_id: sub.project_id,
            insurance_expiry: expiryDate,
            ...(insurer && { insurance_company: insurer }),
            ...(policyNumber && { insurance_policy: policyNumber }),
          }),
        { done: 'COI details saved', failed: 'Save failed' },
      ),
  });
  return (
    <Modal
      title={titleFor(sub)}
      onClose={() => void form.close()}
      onConfirm={() => void form.save()}
      confirmDisabled={form.saving}
      footer={
        <>
          <ActionButton label="Re-scan" disabled={form.saving} run={onRescan} />
          <ActionButton tone="main" label={form.saving ? 'Saving…' : 'Save to Sub Record'} disabled={form.saving} run={() => form.save()} />
        </>
      }
    >
      <div className="insurance stack">
        {rawText.trim() ? (
          <Banner>Fields extracted — review and confirm before saving.</Banner>
        ) : (
          <Banner tone="yellow">There is no text in this PDF to read: it may be a scan. Type the values from it.</Banner>
        )}
        <Fields form={form} of={FIELDS} />
        <details>
          <summary>Show raw extracted text</summary>
          <pre>{rawText.length > RAW_TEXT_SHOWN ? `${rawText.slice(0, RAW_TEXT_SHOWN)}…` : rawText}</pre>
        </details>
      </div>
    </Modal>
  );
}

/** Reads a certificate's PDF and, after a review, writes insurer, policy and expiry into the subcontractor. */
export function CoiScannerDialog(props: ScannerProps) {
  const [rawText, setRawText] = useState<string>();
  return rawText === undefined ? (
    <DropZone {...props} onRead={setRawText} />
  ) : (
    <Review {...props} rawText={rawText} onRescan={() => setRawText(undefined)} />
  );
}
