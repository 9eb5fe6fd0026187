import { MessageSquarePlus } from 'lucide-react';
import { lazy, Suspense, useState } from 'react';
import { useAuth } from '../../session/cloud-auth.tsx';
import './feedback.css';

const FeedbackDialog = lazy(() => import('./feedback-dialog.tsx'));

/** Floats over every screen while somebody is signed in with the maker's service. */
export function FeedbackButton() {
  const [open, setOpen] = useState(false);
  if (useAuth().status !== 'authenticated') return null;
  return (
    <>
      <button
        type="button"
        className="feedback-button"
        title="Send feedback"
        aria-label="Send feedback"
        data-no-print
        onClick={() => setOpen(true)}
      >
        <MessageSquarePlus />
      </button>
      <Suspense>{open && <FeedbackDialog onClose={() => setOpen(false)} />}</Suspense>
    </>
  );
}
