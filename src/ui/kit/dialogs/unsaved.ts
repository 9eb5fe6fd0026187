import { createContext, useContext, useEffect } from 'react';
import { api } from '../../api.ts';
import { confirm, type Question } from './confirm.tsx';

const unsaved = new Set<symbol>();

/** What is unsaved in each of the parts of the window that a form stands in, for a part that is about to go. */
export const UnsavedHere = createContext<readonly Set<symbol>[]>([]);

const NOWHERE: readonly Set<symbol>[] = [];

const keepOpen = (event: BeforeUnloadEvent) => event.preventDefault();

function report(): void {
  if (unsaved.size > 0) window.addEventListener('beforeunload', keepOpen);
  else window.removeEventListener('beforeunload', keepOpen);
  api.setUnsavedChanges(unsaved.size > 0);
}

/**
 * Tells the window that something typed here is not saved yet: closing, reloading and changing the project ask first.
 * So does a change of tab, unless the form saves by itself when it is left.
 */
export function useUnsaved(changed: boolean, { savesOnLeaving = false } = {}): void {
  const parts = useContext(UnsavedHere);
  const here = savesOnLeaving ? NOWHERE : parts;
  useEffect(() => {
    if (!changed) return;
    const mine = Symbol();
    for (const part of here) part.add(mine);
    if (unsaved.add(mine).size === 1) report();
    return () => {
      for (const part of here) part.delete(mine);
      unsaved.delete(mine);
      if (unsaved.size === 0) report();
    };
  }, [changed, here]);
}

export const hasUnsaved = (): boolean => unsaved.size > 0;

export const DISCARD: Question = {
  title: 'Discard your changes?',
  message: 'What you typed has not been saved.',
  confirmLabel: 'Discard changes',
  cancelLabel: 'Keep editing',
  defaultNo: true,
  danger: true,
};

/** Whether what is on the screen may go: asks when something is unsaved. */
export const mayLeave = async (): Promise<boolean> => unsaved.size === 0 || confirm(DISCARD);

/** Lets the page go without a further question, after the user has answered one. */
export function letGo(): void {
  window.removeEventListener('beforeunload', keepOpen);
  window.onbeforeunload = null;
  api.setUnsavedChanges(false);
}
