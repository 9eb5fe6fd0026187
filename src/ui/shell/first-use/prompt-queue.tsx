import { type ComponentType, useEffect, useState } from 'react';
import type { Project, Settings } from '../../kit/data/app-context.ts';
import { useApp } from '../session/app.tsx';
import { type LocalUser, useLocalAuth } from '../session/local-auth.tsx';
import { useProjects } from '../session/projects.tsx';

export interface PromptContext {
  settings: Settings;
  projects: Project[];
  user: LocalUser | null;
}

/** Something that the window asks or shows once by itself: a welcome, a consent, an offer, a survey. */
export interface Prompt {
  /** Whether it is due. Asked until it says yes, and again after every prompt that was closed. */
  when: (context: PromptContext) => boolean;
  /** Milliseconds to wait once it is due. */
  after?: number;
  Dialog: ComponentType<{ onClose: () => void }>;
}

/** Shows those that are due, one at a time and in their order. */
export function Prompts({ of: prompts }: { of: readonly Prompt[] }) {
  const { settings, loading } = useApp();
  const { projects, loading: reading } = useProjects();
  const { user } = useLocalAuth();
  const [closed, setClosed] = useState<readonly Prompt[]>([]);
  const [shown, setShown] = useState<Prompt>();

  const ready = !loading && !reading;
  const due = ready ? prompts.find(prompt => !closed.includes(prompt) && prompt.when({ settings, projects, user })) : undefined;
  useEffect(() => {
    if (shown || !due) return;
    const timer = setTimeout(() => setShown(due), due.after ?? 0);
    return () => clearTimeout(timer);
  }, [shown, due]);

  if (!shown) return null;
  const close = () => {
    setClosed([...closed, shown]);
    setShown(undefined);
  };
  return <shown.Dialog onClose={close} />;
}
