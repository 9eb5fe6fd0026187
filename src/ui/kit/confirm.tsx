import { CircleAlert, Info, TriangleAlert } from 'lucide-react';
import { useEffect, useState, useSyncExternalStore } from 'react';
import { Modal } from './overlay.tsx';

export interface Question {
  title: string;
  message?: string;
  confirmLabel?: string;
  cancelLabel?: string;
  /** Something is lost: a red button that says "Delete" unless told otherwise. */
  danger?: boolean;
  info?: boolean;
  /** A word that must be typed exactly before the button works. */
  typeToConfirm?: string;
}

interface Waiting {
  question: Question;
  answer: (yes: boolean) => void;
}

let waiting: readonly Waiting[] = [];
let hosts = 0;
const listeners = new Set<() => void>();

function change(next: readonly Waiting[]): void {
  waiting = next;
  for (const tell of [...listeners]) tell();
}

/** Asks the user. Questions are shown one at a time in the order asked; where nothing can show them the answer is no. */
export function confirm(question: Question): Promise<boolean> {
  if (hosts === 0) return Promise.resolve(false);
  return new Promise(answer => change([...waiting, { question, answer }]));
}

/** Shows the questions; the window holds one. */
export function ConfirmHost() {
  const [first] = useSyncExternalStore(
    tell => {
      listeners.add(tell);
      return () => void listeners.delete(tell);
    },
    () => waiting,
  );
  useEffect(() => {
    hosts++;
    return () => {
      if (--hosts > 0) return;
      for (const { answer } of waiting) answer(false);
      change([]);
    };
  }, []);
  if (!first) return null;
  const answer = (yes: boolean) => {
    change(waiting.filter(one => one !== first));
    first.answer(yes);
  };
  return <Asked key={waiting.length + first.question.title} question={first.question} answer={answer} />;
}

function Asked({ question, answer }: { question: Question; answer: (yes: boolean) => void }) {
  const { title, message, danger, info, typeToConfirm: word, cancelLabel = 'Cancel' } = question;
  const [typed, setTyped] = useState('');
  const allowed = !word || typed === word;
  const Icon = info ? Info : danger ? CircleAlert : TriangleAlert;
  return (
    <Modal
      size="sm"
      title={title}
      disableBackdropClose={false}
      onClose={() => answer(false)}
      onConfirm={allowed ? () => answer(true) : undefined}
      footer={
        <>
          <button type="button" className="button" onClick={() => answer(false)}>
            {cancelLabel}
          </button>
          <button type="button" className={`button main ${danger ? 'danger' : ''}`} disabled={!allowed} onClick={() => answer(true)}>
            {question.confirmLabel ?? (danger ? 'Delete' : 'Confirm')}
          </button>
        </>
      }
    >
      <div className="question">
        <span className={`tone-${info ? 'blue' : danger ? 'red' : 'yellow'}`}>
          <Icon />
        </span>
        <div className="stack">
          {message && <p>{message}</p>}
          {word && (
            <label>
              Type <code>{word}</code> to confirm
              <input className="input" value={typed} onChange={event => setTyped(event.target.value)} />
            </label>
          )}
        </div>
      </div>
    </Modal>
  );
}
