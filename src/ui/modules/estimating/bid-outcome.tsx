import { Ban, Circle, type LucideIcon, ThumbsDown, Trophy, Undo2 } from 'lucide-react';
import { useState } from 'react';
import type { Estimate } from '../../../rules/estimating/tree.ts';
import { formatQuantity } from '../../../rules/values/money.ts';
import { normalized } from '../../../rules/values/values.ts';
import { api } from '../../api.ts';
import { ActionButton, act, FormField, Input, Modal, NumberInput, useBusy, useMayWrite, useUnsaved } from '../../kit/index.ts';
import { BID_OUTCOMES } from './choices.ts';
import { useEditor } from './store.ts';

const ICONS: Record<string, LucideIcon> = { won: Trophy, lost: ThumbsDown, withdrawn: Undo2 };

function OutcomeLabel({ outcome }: { outcome: string }) {
  const Icon = ICONS[outcome] ?? Ban;
  return (
    <>
      <Icon />
      {BID_OUTCOMES.label(outcome)}
    </>
  );
}

interface Details {
  actualCost: number | null;
  notes: string;
}

interface DialogProps {
  estimate: Estimate;
  details: Details;
  onDetails: (details: Details) => void;
  onClose: () => void;
}

function BidOutcomeDialog({ estimate, details, onDetails, onClose }: DialogProps) {
  const editor = useEditor();
  const [outcome, setOutcome] = useState(normalized(estimate.bid_outcome));
  const { actualCost, notes } = details;
  useUnsaved(actualCost !== estimate.actual_cost || notes !== (estimate.outcome_notes ?? ''));
  const [save, saving] = useBusy(async () => {
    if (!outcome) return;
    const values = {
      bid_outcome: outcome,
      actual_cost: outcome === 'won' ? actualCost : null,
      outcome_notes: notes || null,
      outcome_set_at: new Date().toISOString(),
    };
    const saved = await act(
      () => api.saveEstimate({ id: estimate.id!, ...values, _changed_by: 'user', _change_reason: `Bid marked ${outcome}` }),
      {
        done: `Bid marked ${outcome}`,
        failed: 'Failed to set outcome',
      },
    );
    if (!saved.ok) return;
    editor.takeStored(values);
    onDetails({ actualCost: values.actual_cost, notes });
    onClose();
  });
  return (
    <Modal
      size="sm"
      title="Set Bid Outcome"
      disableBackdropClose={false}
      confirmDisabled={saving}
      onClose={onClose}
      onConfirm={save}
      footer={
        <>
          <ActionButton label="Cancel" run={onClose} />
          <ActionButton label={saving ? 'Saving…' : 'Save outcome'} tone="main" disabled={!outcome || saving} run={save} />
        </>
      }
    >
      <div className="estimating-overlay stack">
        <div className="outcome-choices">
          {BID_OUTCOMES.options.map(({ value, tone }) => (
            <button
              key={value}
              type="button"
              className={`tone-${tone}`}
              aria-pressed={value === outcome}
              autoFocus={value === (outcome || 'won')}
              onClick={() => setOutcome(String(value))}
            >
              <OutcomeLabel outcome={String(value)} />
            </button>
          ))}
        </div>
        {outcome === 'won' && (
          <FormField
            label="Actual final cost (optional, fill at closeout)"
            hint="Feeds back into Comparable Bids — bid vs actual closeout variance."
          >
            <NumberInput live prefix="$" placeholder="0.00" value={actualCost} onChange={cost => onDetails({ actualCost: cost, notes })} />
          </FormField>
        )}
        <FormField label="Notes (optional)">
          <Input
            placeholder={outcome === 'lost' ? 'Winning bid $X, lost on price' : undefined}
            value={notes}
            onChange={event => onDetails({ actualCost, notes: event.target.value })}
          />
        </FormField>
      </div>
    </Modal>
  );
}

/** How the bid ended. It is saved at once, without the rest of the estimate. */
export function BidOutcomeBadge({ estimate }: { estimate: Estimate }) {
  const [isOpen, setOpen] = useState(false);
  // Kept outside the dialog, since a click on the backdrop closes it and must not lose what was typed.
  const [details, setDetails] = useState<Details>({ actualCost: estimate.actual_cost, notes: estimate.outcome_notes ?? '' });
  const mayWrite = useMayWrite();
  const outcome = normalized(estimate.bid_outcome);
  const actual = estimate.actual_cost ? ` · Actual: $${formatQuantity(estimate.actual_cost)}` : '';
  return (
    <>
      <button
        type="button"
        className={`pill ${outcome ? `tone-${BID_OUTCOMES.tone(outcome)}` : 'unset'}`}
        title={
          outcome
            ? `Outcome: ${BID_OUTCOMES.label(outcome)}${actual}. Click to change.`
            : 'Mark this bid as Won / Lost / Withdrawn / Cancelled. Keeps the Comparable Bids cohort honest.'
        }
        disabled={!mayWrite}
        onClick={() => setOpen(true)}
      >
        {outcome ? (
          <OutcomeLabel outcome={outcome} />
        ) : (
          <>
            <Circle />
            Set outcome
          </>
        )}
      </button>
      {isOpen && <BidOutcomeDialog estimate={estimate} details={details} onDetails={setDetails} onClose={() => setOpen(false)} />}
    </>
  );
}
