import type { OwnDesktop } from '../platform/start.ts';
import { isMainWindowClosed, openMainWindow } from './main-window.ts';
import { isQuitting, relaunchAfterQuit } from './quit.ts';

const OPEN = '--open-project=';

const textsIn = (args: unknown): string[] => (Array.isArray(args) ? args.filter(text => typeof text === 'string') : []);

/** Parses the command line into the notice and payload that open a module or project. */
export function launchRequest(args: unknown): [notice: string, payload: number | string] | undefined {
  const texts = textsIn(args);
  const open = texts.find(text => text.startsWith(OPEN));
  if (open !== undefined) {
    const id = Number(open.slice(OPEN.length));
    return Number.isFinite(id) && id > 0 ? ['app:open-project', id] : undefined;
  }
  return texts.includes('--new-project') ? ['app:navigate', 'project-setup'] : undefined;
}

/** Handles a second launch: focuses the existing window and opens what the arguments ask for. */
export async function handleSecondStart(desktop: OwnDesktop, args: unknown): Promise<void> {
  // Launched again while still quitting: relaunch afterwards, or nothing would open.
  if (isQuitting()) return relaunchAfterQuit(textsIn(args));
  // A print window may have kept the program running after its main window was closed.
  if (!desktop.mainWindow() && isMainWindowClosed()) await openMainWindow(desktop, Promise.resolve());
  const main = desktop.mainWindow();
  if (!main) return;
  await main.focus();
  const request = launchRequest(args);
  if (request) main.notify(...request);
}
