import { useRef, useState } from 'react';
import type { Id, Saved } from '../../../../contract/operation.ts';
import { api } from '../../../api.ts';
import { act, FormField, Modal, Textarea, useBusy, useUnsaved } from '../../../kit/index.ts';

interface NoteDialogProps {
  title: string;
  placeholder: string;
  rows: number;
  confirmLabel: string;
  /** Gets the trimmed text, and resolves to false when the dialog must stay with what was typed. */
  save(text: string): Promise<boolean>;
  close(): void;
}

function NoteDialog({ title, placeholder, rows, confirmLabel, save, close }: NoteDialogProps) {
  const [text, setText] = useState('');
  const [submit, busy] = useBusy(async () => (await save(text.trim())) && close());
  const mayDiscard = useUnsaved(text.trim() !== '');
  const cancel = async () => (await mayDiscard()) && close();
  return (
    <Modal title={title} size="sm" onClose={cancel} onConfirm={submit} confirmLabel={confirmLabel} confirmDisabled={busy}>
      <FormField hint="Ctrl+Enter to submit">
        <Textarea
          aria-label={placeholder}
          placeholder={placeholder}
          rows={rows}
          value={text}
          onChange={event => setText(event.target.value)}
          onKeyDown={event => event.key === 'Enter' && (event.ctrlKey || event.metaKey) && submit()}
        />
      </FormField>
    </Modal>
  );
}

export const CommentDialog = ({ save, close }: Pick<NoteDialogProps, 'save' | 'close'>) => (
  <NoteDialog
    title="Add Comment"
    placeholder="Type your comment or review note…"
    rows={4}
    confirmLabel="Add Comment"
    save={async text => !text || save(text)}
    close={close}
  />
);

interface PinDialogProps {
  /** The project and location of a deficiency that is entered with the pin. */
  origin: Saved<'deficiency_items'>;
  pin(deficiency: Id | undefined): Promise<boolean>;
  close(): void;
}

/** A description is entered in the deficiency register, and the pin names that record. */
export function PinDialog({ origin, pin, close }: PinDialogProps) {
  // Kept, so that another try after a refused pin does not enter the deficiency twice.
  const deficiency = useRef<Id>(undefined);
  async function save(description: string): Promise<boolean> {
    if (description) {
      const saved = await act(() =>
        api.saveDeficiency({ ...origin, id: deficiency.current, description, status: 'Open', priority: 'Medium' }),
      );
      if (!saved.ok) return false;
      deficiency.current = saved.value.id;
    }
    return pin(deficiency.current);
  }
  return (
    <NoteDialog title="Pin Deficiency" placeholder="Describe the deficiency…" rows={3} confirmLabel="Pin It" save={save} close={close} />
  );
}
