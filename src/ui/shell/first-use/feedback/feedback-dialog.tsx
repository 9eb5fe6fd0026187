import { Bug, CircleDollarSign, Heart, Lightbulb, MessageCircle, Scale } from 'lucide-react';
import { useState } from 'react';
import { productIdentity } from '../../../../data/product.ts';
import { Banner } from '../../../kit/controls/cards.tsx';
import { FormField } from '../../../kit/controls/form-field.tsx';
import { Textarea } from '../../../kit/controls/inputs.tsx';
import { ActionButton } from '../../../kit/dialogs/act.tsx';
import { Modal } from '../../../kit/dialogs/overlay.tsx';
import { toast } from '../../../kit/dialogs/toast.tsx';
import { useApp } from '../../session/app.tsx';
import { ApiError, cloud, cloudErrorText } from '../../session/cloud.ts';
import { useAuth } from '../../session/cloud-auth.tsx';

const ANYTHING = "What's on your mind?";

const FEEDBACK_CATEGORIES = {
  bug: {
    label: "Something's broken",
    Icon: Bug,
    tone: 'red',
    placeholder: 'What were you trying to do? What happened? What did you expect?',
  },
  feature_request: {
    label: 'Feature idea',
    Icon: Lightbulb,
    tone: 'purple',
    placeholder: 'Describe the feature. Bonus: tell us how you do it today.',
  },
  praise: {
    label: "Praise / what's working",
    Icon: Heart,
    tone: 'green',
    placeholder: "Which part is working well? We'll keep doing more of that.",
  },
  pricing: { label: 'Pricing question', Icon: CircleDollarSign, tone: 'yellow', placeholder: ANYTHING },
  compliance: { label: 'Compliance / Canadian rule', Icon: Scale, tone: 'blue', placeholder: ANYTHING },
  other: { label: 'Other', Icon: MessageCircle, tone: 'gray', placeholder: ANYTHING },
};
type Category = keyof typeof FEEDBACK_CATEGORIES;

const SHORTEST = 5;

export default function FeedbackDialog({ onClose }: { onClose: () => void }) {
  const { accessToken, user } = useAuth();
  const { activeModule } = useApp();
  const [category, setCategory] = useState<Category>('feature_request');
  const [text, setText] = useState('');
  const message = text.trim();
  const tooShort = message.length < SHORTEST;

  const send = async () => {
    const body = {
      category,
      message,
      module: activeModule,
      appVersion: productIdentity.appVersion,
      platform: navigator.platform,
      userEmail: user?.email,
    };
    try {
      await cloud('/v1/feedback', { method: 'POST', body, accessToken });
      toast.success('Thanks — feedback sent. We read every single one.');
      onClose();
    } catch (error) {
      toast.error(
        error instanceof ApiError ? error.reason || 'Send failed — try again' : `Network error: ${cloudErrorText(error) || 'unknown'}`,
      );
    }
  };

  return (
    <Modal
      size="sm"
      title="Send feedback"
      onClose={onClose}
      footer={
        <>
          <ActionButton label="Cancel" run={onClose} />
          <ActionButton
            label="Send feedback"
            tone="main"
            disabled={tooShort}
            hint={tooShort ? 'Tell us a bit more (at least a sentence)' : undefined}
            run={send}
          />
        </>
      }
    >
      <div className="stack feedback-form">
        <p className="quiet">Goes straight to the founder. Replies usually within an hour.</p>
        <fieldset className="categories">
          <legend className="field-label">What's this about?</legend>
          {Object.entries(FEEDBACK_CATEGORIES).map(([id, { label, Icon, tone }]) => (
            <button
              key={id}
              type="button"
              className={id === category ? `button tone-${tone}` : 'button'}
              aria-pressed={id === category}
              onClick={() => setCategory(id as Category)}
            >
              <Icon /> {label}
            </button>
          ))}
        </fieldset>
        <FormField label="Tell us more" hint={`${text.length} chars`}>
          <Textarea
            autoFocus
            rows={6}
            placeholder={FEEDBACK_CATEGORIES[category].placeholder}
            value={text}
            onChange={event => setText(event.target.value)}
          />
        </FormField>
        <Banner tone="gray">{`We'll include the module you're viewing (${activeModule}), your app version, and your email (${user?.email}) so we can reply.`}</Banner>
      </div>
    </Modal>
  );
}
