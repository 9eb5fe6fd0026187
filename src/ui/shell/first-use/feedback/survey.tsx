import { useEffect, useState } from 'react';
import { FormField } from '../../../kit/controls/form-field.tsx';
import { Textarea } from '../../../kit/controls/inputs.tsx';
import { stored } from '../../../kit/data/stored.ts';
import { ActionButton } from '../../../kit/dialogs/act.tsx';
import { Modal } from '../../../kit/dialogs/overlay.tsx';
import { toast } from '../../../kit/dialogs/toast.tsx';
import { ApiError, cloud } from '../../session/cloud.ts';
import { useAuth } from '../../session/cloud-auth.tsx';
import { type PromptProps, SURVEY_SHOWN_AT } from '../prompts.ts';

const SCORES = Array.from({ length: 11 }, (_, score) => score);
const ALREADY_ANSWERED = 429;

function followUp(score: number) {
  if (score >= 9) return { tone: 'green', question: "What's the single best part?" };
  return score >= 7
    ? { tone: 'yellow', question: 'What would make this a 10?' }
    : { tone: 'red', question: "What's missing or frustrating?" };
}

export function NpsSurvey({ onClose }: PromptProps) {
  const { accessToken } = useAuth();
  const [score, setScore] = useState<number>();
  const [comment, setComment] = useState('');
  useEffect(() => stored.set(SURVEY_SHOWN_AT, Date.now()), []);

  const submit = async () => {
    try {
      await cloud('/v1/analytics/nps', { method: 'POST', body: { score, comment: comment.trim() || null }, accessToken });
    } catch (error) {
      if (!(error instanceof ApiError)) return toast.error('Network error');
      if (error.status !== ALREADY_ANSWERED) return toast.error('Send failed');
    }
    toast.success('Thanks for your feedback!');
    onClose();
  };

  return (
    <Modal
      size="sm"
      title="Quick question"
      onClose={onClose}
      footer={
        <>
          <ActionButton label="Ask me later" run={onClose} />
          <ActionButton label="Submit" tone="main" disabled={score === undefined} run={submit} />
        </>
      }
    >
      <div className="stack feedback-form">
        <p className="quiet">Takes 10 seconds. Helps us build the right thing.</p>
        <fieldset className="scores">
          <legend className="strong">How likely are you to recommend Tessaline to another contractor?</legend>
          {SCORES.map(value => (
            <button
              key={value}
              type="button"
              className={value === score ? `button tone-${followUp(value).tone}` : 'button'}
              aria-pressed={value === score}
              onClick={() => setScore(value)}
            >
              {value}
            </button>
          ))}
          <p className="quiet small">
            <span>Not likely</span>
            <span>Extremely likely</span>
          </p>
        </fieldset>
        {score !== undefined && (
          <FormField label={followUp(score).question}>
            <Textarea placeholder="Optional, but really helpful" value={comment} onChange={event => setComment(event.target.value)} />
          </FormField>
        )}
      </div>
    </Modal>
  );
}
