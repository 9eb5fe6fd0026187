import { useState } from 'react';
import { api } from '../../api.ts';
import {
  ActionButton,
  act,
  Banner,
  type Form,
  type FormHostProps,
  Modal,
  Tabs,
  toast,
  useBusy,
  useRead,
  useUnsaved,
} from '../../kit/index.ts';
import { ActivityLog, type Entry, NewActivity } from './activity.tsx';
import { StageBadge } from './board.tsx';
import type { Lead } from './rules.ts';

/** The lead's fields on one tab and its activity log on the other. */
export function LeadEditor({ form, footer, children }: FormHostProps<Form<Lead>>) {
  const [tab, setTab] = useState('Details');
  const [entry, setEntry] = useState<Entry>();
  const { data: activities = [], error } = useRead(api.getLeadActivities, form.before?.id);
  const hasEntry = Boolean(entry?.body.trim() || entry?.subject.trim());
  const mayDiscard = useUnsaved(hasEntry);

  /** An activity needs a stored lead, so a new one is saved first. If that fails, the typed activity is kept. */
  async function logEntry(): Promise<boolean> {
    if (!entry?.body.trim()) {
      setTab('Activity');
      toast.error('Enter the details of the activity, or cancel it');
      return false;
    }
    const lead = form.before ? { ok: true as const, value: form.before } : await form.save({ stay: true });
    if (!lead.ok) return false;
    const logged = await act(() => api.saveLeadActivity({ ...entry, lead_id: lead.value.id }), { failed: 'Could not log the activity' });
    if (logged.ok) setEntry(undefined);
    return logged.ok;
  }
  const [save, saving] = useBusy(async () => {
    if (!hasEntry || (await logEntry())) await form.save();
  });
  const close = async () => {
    // If the form itself has changes, `form.close` asks.
    if (form.changed || (await mayDiscard())) await form.close();
  };

  return (
    <Modal
      size="lg"
      title={
        <span className="named">
          <StageBadge stage={form.draft.stage} />
          {form.draft.company_name || 'New Lead'}
        </span>
      }
      onClose={close}
      onConfirm={save}
      confirmDisabled={saving}
      footer={
        <>
          <div className="footer-left">{footer}</div>
          <ActionButton label={form.readOnly ? 'Close' : 'Cancel'} run={close} />
          {!form.readOnly && <ActionButton tone="main" label="Save" busyLabel="Saving…" run={save} />}
        </>
      }
    >
      <div className="leads stack">
        <Tabs of={[{ title: 'Details' }, { title: 'Activity', badge: ` (${activities.length})` }]} value={tab} onChange={setTab} />
        {tab === 'Activity' ? (
          <div className="activity stack">
            {!form.readOnly && <NewActivity entry={entry} onChange={setEntry} onLog={logEntry} />}
            {error ? (
              <Banner tone="red" role="alert">
                Could not load lead activities: {error}
              </Banner>
            ) : (
              <ActivityLog activities={activities} readOnly={form.readOnly} />
            )}
          </div>
        ) : (
          children
        )}
      </div>
    </Modal>
  );
}
