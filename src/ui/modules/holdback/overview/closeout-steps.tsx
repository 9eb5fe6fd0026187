import { Circle, CircleCheck } from 'lucide-react';
import { useState } from 'react';
import { todayIso } from '../../../../rules/values/dates.ts';
import type { Row } from '../../../../schema/tables.ts';
import { api } from '../../../api.ts';
import { ActionButton, act, Banner, Input, ProgressBar, useMayWrite, useRead } from '../../../kit/index.ts';

type CloseoutStep = Row<'project_closeout_steps'>;

function Step({ step, outOfSequence }: { step: CloseoutStep; outOfSequence: boolean }) {
  const { id, project_id, label, completed_date, completed_by } = step;
  const target = step.target_date ?? '';
  // Shows the typed date until the saved one has been read back.
  const [typed, setTyped] = useState<string>();
  if (typed === target) setTyped(undefined);
  const save = (changes: Partial<CloseoutStep>) =>
    act(() => api.saveCloseoutStep({ id, project_id, ...changes }), { failed: 'Save failed' });
  const setTarget = async (day: string) => {
    setTyped(day);
    if (!(await save({ target_date: day || null })).ok) setTyped(undefined);
  };
  const toggled = completed_date ? { completed_date: null, completed_by: null } : { completed_date: todayIso(), completed_by: 'user' };
  return (
    <li>
      <ActionButton
        iconOnly
        label={completed_date ? 'Mark incomplete' : 'Mark complete'}
        icon={completed_date ? <CircleCheck className="text-green" /> : <Circle />}
        run={() => save(toggled)}
      />
      <span className="line">
        {completed_date ? <s className="quiet">{label}</s> : label}
        {completed_date && (
          <span className="small text-green">
            ✓ Completed {completed_date}
            {completed_by && ` · by ${completed_by}`}
          </span>
        )}
        {completed_date && outOfSequence && <span className="small text-yellow">Out of sequence — a prior step is still open</span>}
      </span>
      <Input
        type="date"
        title="Target date"
        aria-label="Target date"
        value={typed ?? target}
        onChange={event => setTarget(event.target.value)}
      />
    </li>
  );
}

/** The milestones from substantial performance to the final payment. Their order is not enforced, only pointed out. */
export function CloseoutStepsPanel({ projectId }: { projectId: number }) {
  const mayWrite = useMayWrite();
  const { data: steps = [], loading, error } = useRead(api.getCloseoutChecklist, projectId);
  const complete = steps.filter(step => step.completed_date).length;
  const firstOpen = steps.findIndex(step => !step.completed_date);
  return (
    <section className="card padded stack" aria-label="Project Closeout">
      <header className="spread">
        <h3>Project Closeout</h3>
        <span className="quiet">{loading ? 'Loading checklist…' : `${complete} of ${steps.length} complete`}</span>
      </header>
      {error && (
        <Banner tone="red" role="alert">
          Failed to load checklist
        </Banner>
      )}
      {steps.length > 0 && <ProgressBar label="Closeout steps complete" percent={(complete / steps.length) * 100} tone="green" />}
      <fieldset disabled={!mayWrite}>
        <ol className="steps">
          {steps.map((step, index) => (
            <Step key={step.id} step={step} outOfSequence={firstOpen >= 0 && firstOpen < index} />
          ))}
        </ol>
      </fieldset>
    </section>
  );
}
