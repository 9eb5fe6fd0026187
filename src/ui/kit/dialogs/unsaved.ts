import { createContext, useContext, useEffect, useMemo, useRef } from 'react';
import { api } from '../../api.ts';
import { confirm, type Question } from './confirm.tsx';

interface UnsavedOptions {
  /** For an editor that saves by itself: run before it is left, which then needs no question. Returns whether all is saved. */
  save?: () => Promise<boolean>;
  /** Asked in place of the usual question. */
  question?: Question;
  /** For an editor with a question of its own, such as Save, Discard or Cancel. Returns whether it may go. */
  ask?: () => Promise<boolean>;
  /** What was typed belongs to no project, and is kept when another one is chosen. */
  companyWide?: true;
}

const unsaved = new Set<symbol>();
const editors = new Map<symbol, { current: UnsavedOptions }>();

/** The unsaved forms of each enclosing part of the window, so that a part can ask before it is closed. */
export const UnsavedHere = createContext<readonly Set<symbol>[]>([]);

const keepOpen = (event: BeforeUnloadEvent) => event.preventDefault();

function report(): void {
  if (unsaved.size > 0) window.addEventListener('beforeunload', keepOpen);
  else window.removeEventListener('beforeunload', keepOpen);
  api.setUnsavedChanges(unsaved.size > 0);
}

/**
 * Tells the window that something typed here is not saved yet: closing, reloading and changing the project ask first. Returns the same
 * question for a Cancel button: whether what was typed may go.
 */
export function useUnsaved(changed: boolean, options: UnsavedOptions = {}): () => Promise<boolean> {
  const enclosingParts = useContext(UnsavedHere);
  const latest = useRef(options);
  latest.current = options;
  useEffect(() => {
    if (!changed) return;
    const token = Symbol();
    editors.set(token, latest);
    for (const part of enclosingParts) part.add(token);
    if (unsaved.add(token).size === 1) report();
    return () => {
      for (const part of enclosingParts) part.delete(token);
      unsaved.delete(token);
      editors.delete(token);
      if (unsaved.size === 0) report();
    };
  }, [changed, enclosingParts]);
  return async () => !changed || confirm(options.question ?? DISCARD);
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

/** Whether the screen, or one part of it, may go: what saves by itself is saved, and for anything else unsaved the user is asked. */
export async function mayLeave(part: ReadonlySet<symbol> = unsaved): Promise<boolean> {
  for (const editor of [...part]) {
    const { save, ask, question = DISCARD } = editors.get(editor)?.current ?? {};
    if (!editors.has(editor) || (await save?.())) continue;
    if (!ask) return confirm(question);
    if (!(await ask())) return false;
  }
  return true;
}

/** Whether another project may be chosen. */
export const mayLeaveProject = () => mayLeave(new Set([...unsaved].filter(editor => !editors.get(editor)?.current.companyWide)));

/** For a part of a screen that can go by itself, such as a tab: wrap it in `<UnsavedHere value={here}>` and ask `mayLeave` before it goes. */
export function useUnsavedPart() {
  const around = useContext(UnsavedHere);
  return useMemo(() => {
    const part = new Set<symbol>();
    return { here: [...around, part], any: () => part.size > 0, mayLeave: () => mayLeave(part) };
  }, [around]);
}

/** Lets the page unload without asking again, after the user has confirmed. */
export function letGo(): void {
  window.removeEventListener('beforeunload', keepOpen);
  window.onbeforeunload = null;
  api.setUnsavedChanges(false);
}
