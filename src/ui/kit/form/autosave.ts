import { useEffect, useMemo, useReducer, useRef } from 'react';
import type { Outcome } from '../data/outcome.ts';
import { confirm } from '../dialogs/confirm.tsx';
import { DISCARD, useUnsaved } from '../dialogs/unsaved.ts';

type SaveState = 'saved' | 'waiting' | 'saving' | 'failed';

export interface Autosaved<Value> {
  /** Undefined before the first successful read. */
  draft?: Value;
  set: (changes: Partial<Value>) => void;
  /** Saves pending changes now; returns whether everything is saved. */
  finish: () => Promise<boolean>;
  /** Call before showing another record: saves what waits, and asks when that fails. Returns whether the draft may go. */
  mayLeave: () => Promise<boolean>;
  state: SaveState;
}

/** `changes` are the fields edited since the last save: sending only these keeps what another computer has written into the others. */
type Save<Value> = (draft: Value, of: string | number, changes: Partial<Value>) => Promise<Outcome<unknown>>;

interface Draft<Value> {
  value?: Value;
  /** The stored record as it was last seen. */
  stored?: Value;
  /** The same, if it came while there were local edits. */
  missed?: Value;
  /** The number of edits made, and how many of them are saved. */
  edits: number;
  saved: number;
  changes: Partial<Value>;
  state: SaveState;
  timer?: ReturnType<typeof setTimeout>;
  running?: Promise<boolean>;
}

const hasChanges = (draft: Draft<unknown>) => draft.saved < draft.edits;

const includes = <Value>(stored: Value, changes: Partial<Value>) =>
  Object.entries(changes).every(([name, value]) => stored[name as keyof Value] === value);

/** Writes a draft until nothing is left to write, one save after the other. */
function write<Value>(
  draft: Draft<Value>,
  save: (value: Value, changes: Partial<Value>) => Promise<Outcome<unknown>>,
  notify: () => void,
): Promise<boolean> {
  clearTimeout(draft.timer);
  const setSaveState = (state: SaveState) => {
    draft.state = state;
    notify();
  };
  const run = async () => {
    let sent: Partial<Value> = {};
    while (hasChanges(draft)) {
      const { edits, changes } = draft;
      draft.changes = {};
      setSaveState('saving');
      const outcome = await save(draft.value!, changes).catch(() => ({ ok: false }));
      if (!outcome.ok) {
        draft.changes = { ...changes, ...draft.changes };
        setSaveState('failed');
        return false;
      }
      draft.saved = edits;
      sent = { ...sent, ...changes };
    }
    // Read after this save, so it also shows what another computer has written meanwhile. An older one would undo the save.
    if (draft.missed && includes(draft.missed, sent)) draft.value = draft.missed;
    draft.missed = undefined;
    setSaveState('saved');
    return true;
  };
  draft.running ??= run().finally(() => {
    draft.running = undefined;
  });
  return draft.running;
}

/**
 * A draft of one record that saves itself shortly after the last change (debounced). Pending changes are flushed before another
 * record or module is shown. Nothing is saved before the first successful read.
 */
export function useAutosave<Value extends object>(
  of: string | number | undefined,
  stored: Value | undefined,
  save: Save<Value>,
  delay = 800,
): Autosaved<Value> {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const latest = useRef(save);
  latest.current = save;

  // biome-ignore lint/correctness/useExhaustiveDependencies: each record has a draft of its own.
  const draft = useMemo<Draft<Value>>(() => ({ edits: 0, saved: 0, changes: {}, state: 'saved' }), [of]);
  // Show changes made by others while there are no local edits. Only a new read counts: right after a save the cache still holds the old
  // data, which would undo the save.
  if (stored !== draft.stored) {
    if (hasChanges(draft) || draft.running) draft.missed = stored;
    else draft.value = of === undefined ? undefined : stored;
  }
  draft.stored = stored;

  const finish = () => write(draft, (value, changes) => latest.current(value, of!, changes), redraw);
  const leave = useRef(finish);
  leave.current = finish;
  useEffect(() => {
    // Keeps this record's save function, since another record may be shown by the time it runs.
    const last = leave.current;
    return () => {
      if (hasChanges(draft)) void last();
    };
  }, [draft]);
  useUnsaved(hasChanges(draft), { save: finish });

  return {
    draft: draft.value,
    state: draft.state,
    finish,
    mayLeave: async () => (await finish()) || confirm(DISCARD),
    set(changes) {
      if (!draft.value) return;
      draft.value = { ...draft.value, ...changes };
      draft.changes = { ...draft.changes, ...changes };
      draft.edits++;
      draft.state = 'waiting';
      clearTimeout(draft.timer);
      draft.timer = setTimeout(finish, delay);
      redraw();
    },
  };
}
