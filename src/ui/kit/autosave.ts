import { useEffect, useReducer, useRef } from 'react';
import type { Outcome } from './act.tsx';
import { useUnsaved } from './unsaved.ts';

export type SaveState = 'saved' | 'waiting' | 'saving' | 'failed';

export interface Autosaved<Value> {
  /** Undefined before the first successful read. */
  draft?: Value;
  set: (changes: Partial<Value>) => void;
  /** Saves at once what still waits. */
  finish: () => Promise<boolean>;
  state: SaveState;
}

type Save<Value> = (draft: Value, of: string | number) => Promise<Outcome<unknown>>;

interface Draft<Value> {
  of: string | number;
  value: Value;
  save: Save<Value>;
  edits: number;
  savedEdits: number;
  state: SaveState;
  timer?: ReturnType<typeof setTimeout>;
  running?: Promise<boolean>;
}

/**
 * A draft that knows the record it belongs to and saves itself a moment after the last change, one save after the other.
 * What is pending is written before another record or module is shown; nothing is saved before the first successful read.
 */
export function useAutosave<Value extends object>(
  of: string | number | undefined,
  stored: Value | undefined,
  save: Save<Value>,
  delay = 800,
): Autosaved<Value> {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const held = useRef<Draft<Value>>(undefined);

  const write = (draft: Draft<Value>): Promise<boolean> => {
    clearTimeout(draft.timer);
    draft.running ??= (async () => {
      while (draft.savedEdits < draft.edits) {
        const edits = draft.edits;
        draft.state = 'saving';
        redraw();
        const outcome = await draft.save(draft.value, draft.of).catch(() => ({ ok: false }));
        if (!outcome.ok) {
          draft.state = 'failed';
          return false;
        }
        draft.savedEdits = edits;
      }
      draft.state = 'saved';
      return true;
    })().finally(() => {
      draft.running = undefined;
      redraw();
    });
    return draft.running;
  };

  if (held.current && held.current.of !== of) {
    if (held.current.savedEdits < held.current.edits) void write(held.current);
    held.current = undefined;
  }
  const untouched = !held.current || held.current.savedEdits === held.current.edits;
  if (of !== undefined && stored && untouched && !held.current?.running) {
    held.current = { edits: 0, savedEdits: 0, state: 'saved', ...held.current, of, value: stored, save };
  }
  const draft = held.current;
  if (draft) draft.save = save;
  useUnsaved(draft !== undefined && draft.savedEdits < draft.edits);

  const writeLatest = useRef(write);
  writeLatest.current = write;
  useEffect(
    () => () => {
      const left = held.current;
      if (left && left.savedEdits < left.edits) void writeLatest.current(left);
    },
    [],
  );

  return {
    draft: draft?.value,
    state: draft?.state ?? 'saved',
    set(changes) {
      if (!draft) return;
      draft.value = { ...draft.value, ...changes };
      draft.edits++;
      draft.state = 'waiting';
      clearTimeout(draft.timer);
      draft.timer = setTimeout(() => void write(draft), delay);
      redraw();
    },
    finish: async () => (draft ? write(draft) : true),
  };
}
