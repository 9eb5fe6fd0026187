import { Check, Copy, Sparkles } from 'lucide-react';
import { useState } from 'react';
import { create } from 'zustand';
import { todayIso } from '../../../../rules/values/dates.ts';
import { ActionButton, Badge, copyToClipboard, FormField, Input, Modal, Textarea, toast, useAppContext } from '../../../kit/index.ts';
import { buildRfiDraftText, draftedRfi, referencesIn } from './draft.ts';
import type { RfiRecord } from './rules.ts';

const BLANK = { issue: '', submittedTo: '', extraReferences: '', generated: '' };
const COPIED_MS = 1800;

/** A store, so that the typed text is kept when the dialog closes or the tab or project changes. */
const useDraft = create(() => BLANK);
export const resetRfiDraft = () => useDraft.setState(BLANK);

/** Drafts an RFI's text from an issue by fixed rules. `onClose` gets the new RFI's fields when the user wants one made. */
export function RfiDraftDialog({ rfiNumber, onClose }: { rfiNumber: string; onClose: (rfi?: RfiRecord) => void }) {
  const { project, settings } = useAppContext();
  const state = useDraft();
  const [copied, setCopied] = useState(false);
  const references = referencesIn(`${state.issue} ${state.extraReferences}`);
  const draft = { ...state, rfiNumber };
  const bound = (key: keyof typeof BLANK) => ({
    value: state[key],
    onChange: (event: { target: { value: string } }) => useDraft.setState({ [key]: event.target.value }),
  });

  const generate = () => useDraft.setState({ generated: buildRfiDraftText({ ...draft, project, settings, references }, todayIso()) });
  const apply = () => state.generated.trim() && onClose(draftedRfi(draft));
  const copy = async () => {
    if (!(await copyToClipboard(state.generated))) return void toast.error('Clipboard access denied');
    setCopied(true);
    setTimeout(() => setCopied(false), COPIED_MS);
  };

  const title = (
    <>
      AI RFI Generator <span className="quiet small">— drafts CCDC-compliant Request for Information</span>
    </>
  );
  const buttons = state.generated !== '' && (
    <>
      <ActionButton label={copied ? 'Copied!' : 'Copy'} icon={copied ? <Check /> : <Copy />} run={copy} />
      <ActionButton tone="main" label={`Create RFI #${rfiNumber} from Draft`} disabled={!state.generated.trim()} run={apply} />
    </>
  );
  return (
    <Modal title={title} onClose={() => onClose()} onConfirm={apply} footer={buttons}>
      <div className="rfi-draft stack">
        <div className="fields">
          <FormField label="Issue / Question" required wide>
            <Textarea
              rows={4}
              placeholder="Describe the clarification needed. Include spec/drawing references inline — e.g. 'Spec Section 03 30 00 does not address…' or 'Drawing A-201 shows…'"
              {...bound('issue')}
            />
          </FormField>
          <FormField label="Submitted To">
            <Input placeholder="Architect / Engineer" {...bound('submittedTo')} />
          </FormField>
          <FormField label="Extra Spec / Drawing Refs (optional)">
            <Input placeholder="Spec 09 91 00, Drawing A-301…" {...bound('extraReferences')} />
          </FormField>
        </div>
        <div className="line">
          <ActionButton label="Generate RFI Draft" icon={<Sparkles />} disabled={!state.issue.trim()} run={generate} />
          {references.map(reference => (
            <Badge key={reference} tone="blue">
              {reference}
            </Badge>
          ))}
        </div>
        {state.generated && (
          <FormField
            label="Generated RFI Text — review & edit"
            hint='Clicking "Create RFI" pre-fills the RFI form with this draft — you can review and edit before saving to the log.'
          >
            <Textarea className="generated" rows={12} autoGrow={false} {...bound('generated')} />
          </FormField>
        )}
      </div>
    </Modal>
  );
}
