import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Desktop, DesktopWindow, WindowEvents } from '../platform/desktop.ts';
import type { OwnDesktop } from '../platform/start.ts';
import type { OwnWindow } from '../platform/windows.ts';
import { bootPhase, closeSplash } from './boot.ts';
import { followAddress } from './links.ts';
import { loadWindowState, saveWindowState } from './window-state.ts';

/** Opens the main window where it was last. Its page loads `after` the service is there. */
export async function openMainWindow(desktop: OwnDesktop, after: Promise<unknown>): Promise<void> {
  const stateFile = join(desktop.folders.userData, 'window-state.json');
  let shown = false;
  const window: OwnWindow = await desktop.openWindow({
    path: '/',
    place: areas => loadWindowState(stateFile, areas),
    after,
    events: {
      ...guarded(
        desktop,
        () => window,
        () => saveWindowState(stateFile, window.geometry()),
      ),
      loaded() {
        if (shown) return;
        shown = true;
        bootPhase('renderer did-finish-load');
        void closeSplash();
        void window.focus().catch(() => {});
        bootPhase('main window ready-to-show');
      },
      maximized: on => window.notify('window:maximized', on),
      crashed: (reason, exitCode) => void afterCrash(desktop, window, reason, exitCode),
      closed: last => saveWindowState(stateFile, last),
    },
  });
  desktop.setMainWindow(window);
}

const unsaved = new Set<string>();
const asking = new Set<string>();

/** What every window with the interface in it has in common. */
export function guarded(desktop: Desktop, window: () => DesktopWindow, onRefused: () => void = () => {}): WindowEvents {
  return {
    address: (address, where) => followAddress(desktop, address, where),
    closeRefused() {
      onRefused();
      void requestClose(desktop, window());
    },
  };
}

/** Told by a page: while something in it is unsaved, its window does not close without asking. */
export async function setUnsaved(window: DesktopWindow, on: boolean): Promise<void> {
  if (on) unsaved.add(window.id);
  else unsaved.delete(window.id);
  await window.guardClose(on);
}

export async function requestClose(desktop: Desktop, window: DesktopWindow): Promise<void> {
  if (asking.has(window.id)) return;
  if (unsaved.has(window.id)) {
    asking.add(window.id);
    const box = {
      kind: 'question' as const,
      title: 'Unsaved Changes',
      message: 'You have unsaved changes. Close anyway?',
      buttons: ['Discard & Close', 'Cancel'],
      defaultButton: 1,
      cancelButton: 1,
    };
    const answer = await desktop.ask(box, window).finally(() => asking.delete(window.id));
    if (answer !== 0) return;
    unsaved.delete(window.id);
  }
  await window.close();
}

async function afterCrash(desktop: OwnDesktop, window: OwnWindow, reason: string, exitCode: number): Promise<void> {
  console.error('[renderer-crash] reason:', reason, 'exitCode:', exitCode);
  unsaved.delete(window.id);
  if (reason === 'normal') return;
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
  if (pressed === 0) return window.reload().catch(() => desktop.restart());
  if (pressed === 1) await openLogFolder(desktop);
  await desktop.quit();
}

export async function openLogFolder(desktop: Desktop): Promise<string> {
  const folder = join(desktop.folders.userData, 'logs');
  await mkdir(folder, { recursive: true }).catch(() => {});
  void desktop.openPath(folder).catch(() => {});
  return folder;
}
