import type { Desktop, DesktopWindow, WindowEvents } from '../platform/desktop.ts';
import { followAddress } from './links.ts';
import { relaunchAfterQuit } from './quit.ts';
import { saveWindowState, windowStateFile } from './window-state.ts';

/** Closing windows, and ending the program, only when the user agrees to lose unsaved changes. */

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

/** What a page held is gone with it, as after a crash. */
export const forgetUnsaved = (window: DesktopWindow): void => void unsaved.delete(window.id);

export async function requestClose(desktop: Desktop, window: DesktopWindow): Promise<void> {
  // Saved also when the user then cancels.
  if (window === desktop.mainWindow()) await saveGeometry(desktop, window).catch(() => {});
  if (!(await mayClose(desktop, window))) return;
  unsaved.delete(window.id);
  await window.close();
}

async function saveGeometry(desktop: Desktop, window: DesktopWindow): Promise<void> {
  saveWindowState(windowStateFile(desktop), { bounds: await window.bounds(), maximized: await window.isMaximized() });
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
