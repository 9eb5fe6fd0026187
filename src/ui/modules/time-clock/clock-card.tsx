import { Coffee, LogIn, LogOut, MapPin, Play, TriangleAlert } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { create } from 'zustand';
import type { Geofence, Punch } from '../../../contract/labour.ts';
import { endBreak, formatDuration, radiusOf, startBreak, workedMinutes } from '../../../rules/labour/punches.ts';
import { clockTime } from '../../../rules/values/dates.ts';
import { ActionButton, Badge, FormField, Input, NumberInput, Select, useAppContext, useBusy } from '../../kit/index.ts';
import { type ClockInForm, changeOpenPunch, clockIn, clockOut, lastWorker } from './actions.ts';
import { useNow } from './use-now.ts';

const TIME_CLOCK_TRADES = [
  'Laborer',
  'Carpenter',
  'Electrician',
  'Ironworker',
  'Plumber',
  'Operator',
  'Foreman',
  'Superintendent',
  'Other',
];

/** Outlives the card, which is gone while the crew time sheets are shown. */
const useClockInForm = create<ClockInForm>(() => ({ ...lastWorker(), trade: 'Laborer', scope: '' }));

/** The clock-in form, or the open punch. One busy flag covers all punch actions. */
export function ClockCard({ open, fence }: { open: Punch | undefined; fence: Geofence | undefined }) {
  const { project, mayWrite } = useAppContext();
  const form = useClockInForm();
  const [positionFound, setPositionFound] = useState(true);
  const [run, busy] = useBusy((action: () => Promise<unknown>) => action());
  const change = (changes: Partial<ClockInForm>) => useClockInForm.setState(changes);
  const locked = busy || !mayWrite;

  if (open) {
    const onBreak = open.status === 'on_break';
    return (
      <OpenPunch punch={open}>
        <ActionButton
          label={onBreak ? 'Resume' : 'Break'}
          icon={onBreak ? <Play /> : <Coffee />}
          disabled={locked}
          run={() => run(() => changeOpenPunch(open.id, onBreak ? endBreak : startBreak))}
        />
        <ActionButton
          tone="main"
          label="Clock Out"
          busyLabel="Locating…"
          icon={<LogOut />}
          disabled={locked}
          run={() =>
            run(async () => {
              await clockOut(open, project);
              change(lastWorker());
            })
          }
        />
      </OpenPunch>
    );
  }
  return (
    <form
      className="card padded clock-in"
      aria-label="Clock in"
      onSubmit={event => {
        event.preventDefault();
        void run(async () => (await clockIn(form, project, setPositionFound)) && change({ scope: '' }));
      }}
    >
      <fieldset className="fields" disabled={!mayWrite}>
        <FormField label="Worker Name" required>
          <Input placeholder="Your name" value={form.worker_name} onChange={event => change({ worker_name: event.target.value })} />
        </FormField>
        <FormField label="Trade">
          <Select value={form.trade} onChange={event => change({ trade: event.target.value })}>
            {TIME_CLOCK_TRADES.map(trade => (
              <option key={trade}>{trade}</option>
            ))}
          </Select>
        </FormField>
        <FormField label="Scope / Task">
          <Input placeholder="What you're working on" value={form.scope} onChange={event => change({ scope: event.target.value })} />
        </FormField>
        <FormField label="Hourly Rate ($/h)" hint="Used to auto-post a labour cost entry to AC on Clock Out. Leave 0 to skip.">
          <NumberInput live placeholder="0.00" value={form.hourly_rate || null} onChange={rate => change({ hourly_rate: rate ?? 0 })} />
        </FormField>
      </fieldset>
      <div className="punch-button">
        <button type="submit" className="button main" disabled={locked}>
          <LogIn /> {busy ? 'Locating…' : 'Clock In'}
        </button>
        <span className="quiet small">GPS will be captured at clock-in</span>
        {fence && (
          <span className="named small text-green">
            <MapPin aria-hidden="true" /> Geofence active · {radiusOf(fence)}m radius
          </span>
        )}
        {!positionFound && (
          <span className="named small text-yellow">
            <TriangleAlert aria-hidden="true" /> GPS unavailable
          </span>
        )}
      </div>
    </form>
  );
}

function OpenPunch({ punch, children }: { punch: Punch; children: ReactNode }) {
  const now = useNow();
  return (
    <section className="card padded open-punch" aria-label="Open punch">
      <div className="grow">
        <p className="line">
          {punch.status === 'on_break' ? <Badge tone="yellow">ON BREAK</Badge> : <Badge tone="green">CLOCKED IN</Badge>}
          <strong>{punch.worker_name}</strong>
          {[punch.trade, punch.scope].filter(Boolean).join(' · ')}
        </p>
        <p className="quiet">
          Project: {punch.project_name || 'No project'} · In at {clockTime(punch.clock_in)}
        </p>
        {punch.geofence_flag && <p className="text-red">Outside geofence ({punch.distance_from_site}m from site)</p>}
      </div>
      <p className="quiet">
        <strong className="elapsed">{formatDuration(workedMinutes(punch, now))}</strong> elapsed
      </p>
      {children}
    </section>
  );
}
