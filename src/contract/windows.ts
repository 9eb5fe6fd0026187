import { open, read } from './operation.ts';

export interface WindowError {
  message?: string;
  stack?: string;
  url?: string;
  [more: string]: unknown;
}

/** What support needs to know about an installation. */
export interface Diagnostics {
  capturedAt: string;
  version: string;
  platformVersion: string;
  runtimeVersion: string;
  engineVersion: string;
  platform: string;
  arch: string;
  userDataPath: string;
  dbPath: string;
  dbSizeBytes: number | null;
  /** Null where a table could not be counted. */
  counts: Record<string, number | null>;
  /** The last 100 lines of the error log. */
  logTail: string;
  logPath: string;
}

/** The application itself, its windows and its error log. */
export const windows = {
  getVersion: open<() => string>({ channel: 'app:get-version' }),
  getDbPath: read<() => string>({ channel: 'app:get-db-path' }),
  getDiagnostics: open<() => Diagnostics>({ channel: 'app:get-diagnostics' }),
  logRendererError: open.bare<(error: WindowError) => { ok: true }>({ channel: 'log:renderer-error' }),
  openExternal: open<(address: string) => { ok: true }>({ channel: 'app:open-external' }),
  openTakeoffWindow: read.bare<(window?: { title?: string }) => { success: true }>({ channel: 'takeoff:open-window' }),

  minimizeWindow: open.bare<() => void>({ channel: 'window:minimize' }),
  maximizeWindow: open.bare<() => void>({ channel: 'window:maximize' }),
  closeWindow: open.bare<() => void>({ channel: 'window:close' }),
  isMaximized: open.bare<() => boolean>({ channel: 'window:is-maximized' }),
  /** These act on the calling window, the ones above on the main window. */
  selfMinimize: open.bare<() => void>({ channel: 'window:self-minimize' }),
  selfMaximize: open.bare<() => void>({ channel: 'window:self-maximize' }),
  selfClose: open.bare<() => void>({ channel: 'window:self-close' }),
  /** A one-way message that arms the main window's close guard. */
  setUnsavedChanges: open.bare<(unsaved: boolean) => void>({ channel: 'app:unsaved-changes' }),

  checkForUpdate: read.bare<() => { ok: true } | { ok: false; reason: string }>({ channel: 'updater:check' }),
  installUpdate: read.bare<() => { ok: true } | { ok: false; reason: string }>({ channel: 'updater:install' }),

  // No screen calls these.
  navigateTo: read<(module: string) => { ok: true } | { ok: false; error: string }>({ channel: 'app:navigate-to' }),
  getErrorLog: open<() => string>({ channel: 'app:error-log' }),
  clearErrorLog: read<() => { ok: true }>({ channel: 'app:clear-error-log' }),
  selfToggleAlwaysOnTop: open.bare<() => boolean>({ channel: 'window:self-toggle-alwaysontop' }),
  downloadUpdate: read.bare<() => { ok: true } | { ok: false; reason?: string }>({ channel: 'updater:download' }),
};
