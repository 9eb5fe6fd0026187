import { createContext, useSyncExternalStore } from 'react';
import type { Row } from '../../../schema/tables.ts';
import type { Outcome } from './outcome.ts';

export type Project = Row<'projects'>;
export type Settings = Record<string, string | null | undefined>;

/** What every screen may rely on: the window around the modules keeps it up to date with `surround`. */
export interface AppContext {
  project?: Project;
  settings: Settings;
  /** Saves these keys and tells the user when it failed. */
  saveSettings: (changes: Record<string, unknown>) => Promise<Outcome<unknown>>;
  /** Whoever is signed in on this computer. */
  user?: { id: number; display_name: string; email: string | null };
  /** Whether that person may change records. */
  mayWrite: boolean;
}

let present: AppContext = { settings: {}, saveSettings: async () => ({ ok: false }), mayWrite: true };
const listeners = new Set<() => void>();

export const appContext = (): AppContext => present;

export function setAppContext(changes: Partial<AppContext>): void {
  if (Object.entries(changes).every(([name, value]) => present[name as keyof AppContext] === value)) return;
  present = { ...present, ...changes };
  for (const tell of [...listeners]) tell();
}

function listen(tell: () => void): () => void {
  listeners.add(tell);
  return () => void listeners.delete(tell);
}

export const useAppContext = (): AppContext => useSyncExternalStore(listen, appContext);
export const useMayWrite = (): boolean => useAppContext().mayWrite;

/**
 * False around a module that is kept but not on the screen: `<Shown value={id === active}>`. In there nothing is read
 * again, no key is heard and no dialog is drawn, until it shows again; what was typed and is unsaved still counts.
 */
export const ModuleVisible = createContext(true);
