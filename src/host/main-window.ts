import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Desktop, DesktopWindow, WindowEvents } from '../platform/desktop.ts';
import type { OwnDesktop } from '../platform/start.ts';
import type { OwnWindow } from '../platform/windows.ts';
import { reportFailure } from '../service/core/errors.ts';
import { backUpUnattended } from './backups/backups.ts';
import { bootPhase, closeSplash } from './boot.ts';
import { keepCrashReport } from './error-reporting.ts';
import { followAddress } from './links.ts';
import { relaunchAfterQuit } from './quit.ts';
import { loadWindowState, saveWindowState } from './window-state.ts';

const stateFileOf = (desktop: Desktop) => join(desktop.folders.userData, 'window-state.json');

let wasClosed = false;
/** Whether the main window was open and has been closed, rather than being still on its way. */
export const isMainWindowClosed = () => wasClosed;

/** Opens the main window at its saved position. Its page loads once `after` resolves. */
export async function openMainWindow(desktop: OwnDesktop, after: Promise<unknown>): Promise<void> {
  wasClosed = false;
  let shown = false;
  const window: OwnWindow = await desktop.openWindow({
    path: '/',
    place: areas => loadWindowState(stateFileOf(desktop), areas),
    after,
    events: {
      ...guarded(desktop, () => window),
      loaded() {
        if (shown) return;
        shown = true;
        bootPhase('renderer did-finish-load');
        void closeSplash();
        void window.focus().catch(() => {});
        bootPhase('main window ready-to-show');
      },
      maximized: on => window.notify('window:maximized', on),
      responsive: on =>
        on
          ? console.info('[renderer] became responsive again')
          : console.warn('[renderer] unresponsive (>5s) — main process still healthy'),
      crashed: (reason, exitCode) => void afterCrash(desktop, window, reason, exitCode),
      closed(last) {
        wasClosed = true;
        saveWindowState(stateFileOf(desktop), last);
        // If the window is closed before it has loaded, the splash screen must close too.
        void closeSplash();
        void backUpUnattended();
      },
    },
  });
  desktop.setMainWindow(window);
}

const unsaved = new Set<string>();
const asking = new Set<string>();

/** The event handlers shared by all application windows. */
export function guarded(desktop: Desktop, window: () => DesktopWindow): WindowEvents {
  return {
    address: (address, where) => followAddress(desktop, address, where),
    closeRefused: () => void requestClose(desktop, window()),
  };
}

/** Set by the page: a window with unsaved changes asks before closing. */
export async function setUnsaved(window: DesktopWindow, on: boolean): Promise<void> {
  if (on) unsaved.add(window.id);
  else unsaved.delete(window.id);
  await window.guardClose(on);
}

export async function requestClose(desktop: Desktop, window: DesktopWindow): Promise<void> {
  // Saved also when the user then cancels.
  if (window === desktop.mainWindow()) await saveGeometry(desktop, window).catch(() => {});
  if (!(await mayClose(desktop, window))) return;
  unsaved.delete(window.id);
  await window.close();
}

async function saveGeometry(desktop: Desktop, window: DesktopWindow): Promise<void> {
  saveWindowState(stateFileOf(desktop), { bounds: await window.bounds(), maximized: await window.isMaximized() });
}

async function mayClose(desktop: Desktop, window: DesktopWindow): Promise<boolean> {
  if (asking.has(window.id)) return false;
  if (!unsaved.has(window.id)) return true;
  asking.add(window.id);
  const box = {
    kind: 'question' as const,
    title: 'Unsaved Changes',
    message: 'You have unsaved changes. Close anyway?',
    buttons: ['Discard & Close', 'Cancel'],
    defaultButton: 1,
    cancelButton: 1,
  };
  return (await desktop.ask(box, window).finally(() => asking.delete(window.id))) === 0;
}

/** Asks about the unsaved work in every window, before something that ends the program. */
export async function mayCloseAll(desktop: Desktop): Promise<boolean> {
  for (const window of desktop.windows()) if (!(await mayClose(desktop, window))) return false;
  return true;
}

/** Quits without asking again. Call after `mayCloseAll`. */
export function quitAsAgreed(desktop: Desktop): void {
  unsaved.clear();
  void desktop.quit();
}

/** Quits normally and relaunches. Returns false if the user keeps a window open for its unsaved changes. */
export async function restart(desktop: Desktop): Promise<boolean> {
  if (!(await mayCloseAll(desktop))) return false;
  relaunchAfterQuit();
  quitAsAgreed(desktop);
  return true;
}

async function afterCrash(desktop: OwnDesktop, window: OwnWindow, reason: string, exitCode: number): Promise<void> {
  console.error('[renderer-crash] reason:', reason, 'exitCode:', exitCode);
  unsaved.delete(window.id);
  if (reason === 'normal') return;
  void keepCrashReport({ reason, exitCode });
  reportFailure(new Error(`renderer crashed: ${reason}`));
  if (reason === 'killed') return desktop.quit();
  const pressed = await desktop.ask({
    kind: 'error',
    title: 'Tessaline — interface crashed',
    message: 'The application interface stopped responding.',
    detail: `Reason: ${reason}\n\nYour project data is safe — only the user interface needs to reload.`,
    buttons: ['Reload', 'Show log folder', 'Quit'],
    defaultButton: 0,
    cancelButton: 2,
  });
  if (pressed === 0) return window.reload().catch(() => void restart(desktop));
  if (pressed === 1) await openLogFolder(desktop);
  await desktop.quit();
}

export async function openLogFolder(desktop: Desktop): Promise<string> {
  const folder = join(desktop.folders.userData, 'logs');
  await mkdir(folder, { recursive: true }).catch(() => {});
  void desktop.openPath(folder).catch(() => {});
  return folder;
}
