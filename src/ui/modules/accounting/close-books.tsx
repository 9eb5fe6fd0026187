import { Lock, LockOpen } from 'lucide-react';
import { useState } from 'react';
import { beginsWithDate, toIsoDate } from '../../../rules/values/dates.ts';
import { api } from '../../api.ts';
import {
  ActionButton,
  act,
  FormField,
  Input,
  Modal,
  refuseIncompleteDate,
  showDialog,
  toast,
  useBusy,
  useMayWrite,
} from '../../kit/index.ts';

function endOfLastMonth(): string {
  const now = new Date();
  return toIsoDate(new Date(now.getFullYear(), now.getMonth(), 0));
}

function CloseBooksDialog({ lockedThrough, close }: { lockedThrough: string; close: () => void }) {
  const [date, setDate] = useState(lockedThrough || endOfLastMonth());
  const [closeBooksThrough, saving] = useBusy(async (through: string) => {
    if (through && !beginsWithDate(through)) return toast.error('Pick a date');
    const saved = await act(() => api.setBooksLock(through), {
      done: through ? `Books closed through ${through}` : 'All periods reopened',
      failed: 'Could not save the lock date',
    });
    if (saved.ok) close();
  });
  const submit = () => refuseIncompleteDate() || closeBooksThrough(date);
  return (
    <Modal
      title="Close the books"
      onClose={close}
      onConfirm={submit}
      confirmDisabled={saving}
      footer={
        <>
          {lockedThrough && (
            <div className="footer-left">
              <ActionButton label="Reopen all periods" icon={<LockOpen />} run={() => closeBooksThrough('')} />
            </div>
          )}
          <ActionButton label="Cancel" run={close} />
          <ActionButton tone="main" label="Close through this date" run={submit} />
        </>
      }
    >
      <div className="stack">
        <p>
          Claims, invoices, costs, payments, credit notes, holdback releases and journal entries dated on or before this date are locked for
          every project. Status changes (like marking an old claim paid) still work.
        </p>
        <div className="fields">
          <FormField label="Close through">
            <Input type="date" value={date} onChange={event => setDate(event.target.value)} />
          </FormField>
        </div>
      </div>
    </Modal>
  );
}

export const CloseBooksButton = ({ lockedThrough }: { lockedThrough: string }) => (
  <ActionButton
    label={lockedThrough ? `Closed through ${lockedThrough}` : 'Close books'}
    hint="Close the books through a date — entries on or before it can't be changed"
    icon={lockedThrough ? <Lock /> : <LockOpen />}
    disabled={!useMayWrite()}
    run={() => void showDialog(close => <CloseBooksDialog lockedThrough={lockedThrough} close={() => close()} />)}
  />
);
