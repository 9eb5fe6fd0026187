import type { OwnDesktop } from '../platform/start.ts';
import type { OwnWindow } from '../platform/windows.ts';
import { reportFailure } from '../service/core/errors.ts';
import { backUpUnattended } from './backups/backups.ts';
import { bootPhase, closeSplash } from './boot.ts';
import { forgetUnsaved, guarded, restart } from './closing.ts';
import { keepCrashReport } from './error-reporting.ts';
import { openLogFolder } from './log.ts';
import { loadWindowState, saveWindowState, windowStateFile } from './window-state.ts';

let wasClosed = false;
/** Whether the main window was open and has been closed, rather than being still on its way. */
export const isMainWindowClosed = () => wasClosed;

/** Opens the main window at its saved position. Its page loads once `after` resolves. */
export async function openMainWindow(desktop: OwnDesktop, after: Promise<unknown>): Promise<void> {
  wasClosed = false;
  let shown = false;
  const window: OwnWindow = await desktop.openWindow({
    path: '/',
    place: areas => loadWindowState(windowStateFile(desktop), areas),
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
        saveWindowState(windowStateFile(desktop), last);
        // If the window is closed before it has loaded, the splash screen must close too.
        void closeSplash();
        void backUpUnattended();
      },
    },
  });
  desktop.setMainWindow(window);
}

async function afterCrash(desktop: OwnDesktop, window: OwnWindow, reason: string, exitCode: number): Promise<void> {
  console.error('[renderer-crash] reason:', reason, 'exitCode:', exitCode);
  forgetUnsaved(window);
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
