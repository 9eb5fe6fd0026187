import { type ComponentType, type ReactNode, useEffect, useRef, useState } from 'react';
import { create } from 'zustand';
import { useApp } from '../session/app.tsx';
import { useAuth } from '../session/cloud-auth.tsx';
import { useLocalAuth } from '../session/local-auth.tsx';
import { useProjects } from '../session/projects.tsx';
import { installDialogClosed } from '../system/updates/state.ts';
import { PROMPTS, type PromptContext, type PromptProps } from './prompts.ts';

const usePending = create(() => false);

/** Whether a first-use prompt is shown or about to be: other dialogs that open by themselves wait for it. */
export const usePromptPending = (): boolean => usePending();

const pause = (milliseconds = 0) => new Promise(resolve => setTimeout(resolve, milliseconds));

async function showDuePrompts(context: PromptContext, show: (Dialog: ComponentType<PromptProps>) => Promise<void>, signal: AbortSignal) {
  // All are asked now: what an answer changes takes effect at the next start, so that a new user is not buried in dialogs.
  const answers = PROMPTS.map(prompt => prompt.isDue(context));
  for (const [index, { delay, load }] of PROMPTS.entries()) {
    usePending.setState(answers.slice(index).includes(true));
    if (!(await answers[index])) continue;
    const [Dialog] = await Promise.all([load(), pause(delay)]);
    await installDialogClosed();
    if (signal.aborted) return;
    usePending.setState(true);
    await show(Dialog);
  }
}

/** Shows the prompts that are due at this start, one at a time and in their order. */
export function Prompts() {
  const { settings, loading } = useApp();
  const { projects, loading: loadingProjects } = useProjects();
  const { user, isAdmin } = useLocalAuth();
  const context = { settings, projects, user, isAdmin, cloud: useAuth() };
  const latest = useRef(context);
  latest.current = context;
  const [shown, setShown] = useState<ReactNode>();

  const [ready, setReady] = useState(false);
  if (!ready && !loading && !loadingProjects) setReady(true);

  useEffect(() => {
    if (!ready) return;
    const unmounted = new AbortController();
    const show = (Dialog: ComponentType<PromptProps>) =>
      new Promise<void>(close => setShown(<Dialog onClose={close} />)).then(() => setShown(null));
    showDuePrompts(latest.current, show, unmounted.signal)
      .catch(error => console.warn('[prompts] skipped:', error))
      .finally(() => usePending.setState(false));
    return () => unmounted.abort();
  }, [ready]);
  return shown;
}
