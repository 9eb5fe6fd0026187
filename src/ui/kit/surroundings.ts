import { createContext, useSyncExternalStore } from 'react';
import type { Row } from '../../schema/tables.ts';
import type { Outcome } from './act.tsx';

export type Project = Row<'projects'>;
export type Settings = Record<string, string | null | undefined>;

/** What every screen may rely on: the window around the modules keeps it up to date with `surround`. */
export interface Surroundings {
  project?: Project;
  settings: Settings;
  /** Saves these keys and tells the user when it failed. */
  saveSettings: (changes: Record<string, unknown>) => Promise<Outcome<unknown>>;
  /** Whoever is signed in on this computer. */
  user?: { id: number; display_name: string; email: string | null };
  /** Whether that person may change records. */
  mayWrite: boolean;
}

let present: Surroundings = { settings: {}, saveSettings: async () => ({ ok: false }), mayWrite: true };
const listeners = new Set<() => void>();

export const surroundings = (): Surroundings => present;

export function surround(changes: Partial<Surroundings>): void {
  if (Object.entries(changes).every(([name, value]) => present[name as keyof Surroundings] === value)) return;
  present = { ...present, ...changes };
  for (const tell of [...listeners]) tell();
}

function listen(tell: () => void): () => void {
  listeners.add(tell);
  return () => void listeners.delete(tell);
}

export const useSurroundings = (): Surroundings => useSyncExternalStore(listen, surroundings);
export const useMayWrite = (): boolean => useSurroundings().mayWrite;

/**
 * False around a module that is kept but not on the screen: `<Shown value={id === active}>`. In there nothing is read
 * again, no key is heard and no dialog is drawn, until it shows again; what was typed and is unsaved still counts.
 */
export const Shown = createContext(true);
