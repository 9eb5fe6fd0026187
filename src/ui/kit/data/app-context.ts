import { createContext } from 'react';
import { create } from 'zustand';
import type { Row } from '../../../schema/tables.ts';
import type { Outcome } from './outcome.ts';

export type Project = Row<'projects'>;
export type Settings = Record<string, string | null | undefined>;

/** What every screen may rely on: the window around the modules keeps it up to date with `setAppContext`. */
export interface AppContext {
  project?: Project;
  settings: Settings;
  /** Saves these keys and tells the user when it failed. */
  saveSettings: (changes: Record<string, unknown>) => Promise<Outcome<unknown>>;
  /** Whoever is signed in on this computer. */
  user?: { id: number; display_name: string; email: string | null };
  /** Whether that person may change records. */
  mayWrite: boolean;
  /** Whether that person's role names this module, for the few things that need more than `mayWrite`. */
  canWrite: (module: string) => boolean;
}

export const useAppContext = create<AppContext>(() => ({
  settings: {},
  saveSettings: async () => ({ ok: false }),
  mayWrite: true,
  canWrite: () => true,
}));

/** The same outside components. */
export const appContext = useAppContext.getState;

export function setAppContext(changes: Partial<AppContext>): void {
  const current = appContext();
  if (Object.entries(changes).some(([name, value]) => current[name as keyof AppContext] !== value)) useAppContext.setState(changes);
}

export const useMayWrite = (): boolean => useAppContext(context => context.mayWrite);

/**
 * False around a module that is kept but not on the screen: `<ModuleVisible value={id === active}>`. In there nothing is read
 * again, no key is heard and no dialog is drawn, until it shows again; what was typed and is unsaved still counts.
 */
export const ModuleVisible = createContext(true);
