import { Calculator } from 'lucide-react';
import { useState } from 'react';
import { criticalDates, type LienLawProfile } from '../../../rules/law/jurisdictions.ts';
import { daysUntil, mediumDate } from '../../../rules/values/dates.ts';
import { ActionButton, Banner, FormField, Input, refuseIncompleteDate, toast } from '../../kit/index.ts';
import { deadlineTone } from './rules.ts';

const LABELS = { substantialPerformance: 'Substantial Performance Date', lastWork: 'Last Work Date', properInvoice: 'Proper Invoice Date' };
const NO_DATES = { substantialPerformance: '', lastWork: '', properInvoice: '' };

function DeadlineChip({ label, date }: { label: string; date: string }) {
  const days = daysUntil(date, new Date())!;
  return (
    <div className={`deadline tone-${deadlineTone(date)}`}>
      <dt>{label}</dt>
      <dd>
        <strong>{mediumDate(date)}</strong> {days < 0 ? days : `+${days}`}d
      </dd>
    </div>
  );
}

const Deadlines = ({ title, of }: { title: string; of: Record<string, string | null> }) => (
  <div>
    <h4>{title}</h4>
    <dl className="deadlines">
      {Object.entries(of).map(([label, date]) => date && <DeadlineChip key={label} label={label} date={date} />)}
    </dl>
  </div>
);

export function CriticalDatesCalculator({ law }: { law: LienLawProfile }) {
  const [typed, setTyped] = useState(NO_DATES);
  const [calculated, setCalculated] = useState<typeof NO_DATES>();
  const dates = calculated && criticalDates(law, calculated);
  const calculate = () => {
    if (refuseIncompleteDate()) return;
    if (typed.substantialPerformance || typed.lastWork) setCalculated(typed);
    else toast.error('Enter at least a Substantial Performance date or Last Work date');
  };
  const reset = () => {
    setTyped(NO_DATES);
    setCalculated(undefined);
  };
  return (
    <section className="card padded stack" aria-label="Critical dates">
      <h3>
        Critical Dates Calculator — {law.statute} ({law.code})
      </h3>
      <div className="dates">
        {(Object.keys(LABELS) as (keyof typeof LABELS)[]).map(key => (
          <FormField key={key} label={LABELS[key]}>
            <Input type="date" value={typed[key]} onChange={event => setTyped({ ...typed, [key]: event.target.value })} />
          </FormField>
        ))}
        <ActionButton label="Calculate Critical Dates" icon={<Calculator />} run={calculate} />
        {dates && <ActionButton tone="quiet" label="Reset" run={reset} />}
      </div>
      {dates && (
        <>
          <Deadlines
            title="Calculated Deadlines"
            of={{
              'Publish Certificate of SP (SP +7d)': dates.publicationDeadline,
              [`Lien Period (from ${law.isON ? 'SP cert' : 'SP'} +${law.lienDays}d)`]: dates.lienFromSP,
              [`Lien Period (from last work +${law.lienDays}d)`]: dates.lienFromLastWork,
            }}
          />
          <Deadlines
            title="Key Deadlines"
            of={{
              'Lien Period ENDS (later of SP/last work)': dates.lienPeriodEnd,
              [`Prompt Payment Deadline (invoice +${law.promptDays}d)`]: dates.promptPaymentDeadline,
              [`Owner Notice of Non-Payment by (invoice +${law.disputeDays}d)`]: dates.disputePeriodEnd,
            }}
          />
          <Banner>
            <span>
              <strong>Holdback Release:</strong> After {mediumDate(dates.holdbackPeriodEnd)} AND no liens registered
              <br />
              <strong>Your own lien:</strong> Register it by {mediumDate(dates.ownLienEnd)}
            </span>
          </Banner>
        </>
      )}
    </section>
  );
}
