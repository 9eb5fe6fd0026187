import { Calculator, Cloud, FileText, Gavel, type LucideIcon, Minus, Rocket, Smartphone, Sparkles, Users, X } from 'lucide-react';
import { useState } from 'react';
import { productIdentity } from '../../../data/product.ts';
import type { Tone } from '../../kit/data/choices.ts';
import { stored } from '../../kit/data/stored.ts';
import { ActionButton } from '../../kit/dialogs/act.tsx';
import { Overlay } from '../../kit/dialogs/overlay.tsx';
import { useAuth } from '../session/cloud-auth.tsx';
import { type PromptProps, TOUR_COMPLETED } from './prompts.ts';
import './tour.css';

const PRODUCT_TOUR_STEPS: { title: string; body: string; Icon: LucideIcon; tone: Tone; cloudOnly?: true }[] = [
  {
    title: 'Welcome to Tessaline',
    body: 'A 30-second tour of how the pieces fit together. You can skip any time.',
    Icon: Sparkles,
    tone: 'blue',
  },
  {
    title: '1. Bid management',
    body: 'Track every bid in progress with its deadline, addenda count and win or loss. A won bid creates the project automatically, with everything you entered.',
    Icon: Gavel,
    tone: 'orange',
  },
  {
    title: '2. Estimating',
    body: 'Trade → assembly → component hierarchy. Markup cascade. Pre-loaded EIFS, ACM, and EPDM templates. The numbers flow through to the proposal automatically.',
    Icon: Calculator,
    tone: 'yellow',
  },
  {
    title: '3. Proposals',
    body: 'A 15-section proposal generator. Pick the scopes that go in; your logo and signature are embedded. Cover page, executive summary, schedule, terms and conditions and signature block, ready for the client.',
    Icon: FileText,
    tone: 'purple',
  },
  {
    title: '4. Team & permissions',
    body: 'Owners and admins invite users by email. Choose a pre-built role — PM, Estimator, Field, Bookkeeper or Viewer — and override permissions per module.',
    Icon: Users,
    tone: 'indigo',
    cloudOnly: true,
  },
  {
    title: '5. Mobile field crew',
    body: `Your field foreman opens ${productIdentity.mobileAppUrl} on a phone: daily reports, safety, deficiencies, time and photos with GPS. It works without signal and syncs when back online.`,
    Icon: Smartphone,
    tone: 'cyan',
    cloudOnly: true,
  },
  {
    title: '6. Cloud sync',
    body: "Settings → Cloud Sync pushes your projects, so that the field crew's mobile picker shows them. Their entries appear in the Field Log, Daily Reports, Safety and Deficiency modules.",
    Icon: Cloud,
    tone: 'blue',
    cloudOnly: true,
  },
  {
    title: "You're ready.",
    body: 'Create your first project from Project Setup, or jump into Bid Management to track an active bid.',
    Icon: Rocket,
    tone: 'green',
  },
];

export function ProductTour({ onClose }: PromptProps) {
  const { mode } = useAuth();
  const steps = PRODUCT_TOUR_STEPS.filter(step => !step.cloudOnly || mode === 'cloud');
  const [index, setIndex] = useState(0);
  const [minimized, setMinimized] = useState(false);
  const { title, body, Icon, tone } = steps[index]!;
  const isLast = index === steps.length - 1;

  const end = () => {
    stored.set(TOUR_COMPLETED, 1);
    onClose();
  };
  const next = () => (isLast ? end() : setIndex(index + 1));
  const endButton = <ActionButton iconOnly label="End tour" icon={<X />} run={end} />;

  if (minimized) {
    return (
      <aside className="tour-pill" data-no-print>
        {`Tour paused · ${index + 1}/${steps.length}`}
        <ActionButton label="Resume" tone="quiet" run={() => setMinimized(false)} />
        {endButton}
      </aside>
    );
  }
  return (
    <Overlay label="Product tour" className="modal sm tour" onClose={() => setMinimized(true)} onEnter={next}>
      <header>
        <span className="quiet footer-left">{`Tour · ${index + 1} of ${steps.length}`}</span>
        <ActionButton
          label="Minimize"
          tone="quiet"
          icon={<Minus />}
          hint="Minimize — keep tour open while you explore"
          run={() => setMinimized(true)}
        />
        {endButton}
      </header>
      <div className="modal-body" aria-live="polite">
        <span className={`tour-icon tone-${tone}`}>
          <Icon />
        </span>
        <h2>{title}</h2>
        <p>{body}</p>
        <div className="dots">
          {steps.map((step, position) => (
            <button
              key={step.title}
              type="button"
              aria-label={step.title}
              aria-current={position === index ? 'step' : undefined}
              onClick={() => setIndex(position)}
            />
          ))}
        </div>
      </div>
      <footer>
        <span className="footer-left">
          <ActionButton label={index === 0 ? 'Skip tour' : 'Back'} run={index === 0 ? end : () => setIndex(index - 1)} />
        </span>
        <ActionButton label={isLast ? 'Get started' : 'Next'} tone="main" run={next} />
      </footer>
    </Overlay>
  );
}
