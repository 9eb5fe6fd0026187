import { createContext } from 'react';
import { create } from 'zustand';
import { todayIso } from '../../../rules/values/dates.ts';
import type { Row } from '../../../schema/tables.ts';
import type { Outcome } from './outcome.ts';

export type Project = Row<'projects'>;
export type Settings = Record<string, string | null | undefined>;

/** The context available to every screen. The shell updates it with `setAppContext`. */
export interface AppContext {
  project?: Project;
  /** Changes at midnight, when all data is read again. */
  today: string;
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
  today: todayIso(),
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
 * False around a module that is mounted but hidden: `<ModuleVisible value={id === active}>`. A hidden module does not refetch,
 * handle keys or show dialogs, but its unsaved changes still count.
 */
export const ModuleVisible = createContext(true);
