import type { OwnDesktop } from '../platform/start.ts';
import { isMainWindowClosed, openMainWindow } from './main-window.ts';
import { isQuitting, startAfterwards } from './quit.ts';

const OPEN = '--open-project=';

const textsIn = (given: unknown): string[] => (Array.isArray(given) ? given.filter(text => typeof text === 'string') : []);

/** What a start asks the window to show first: a notice and what it carries. */
export function launchRequest(given: unknown): [notice: string, payload: number | string] | undefined {
  const texts = textsIn(given);
  const open = texts.find(text => text.startsWith(OPEN));
  if (open !== undefined) {
    const id = Number(open.slice(OPEN.length));
    return Number.isFinite(id) && id > 0 ? ['app:open-project', id] : undefined;
  }
  return texts.includes('--new-project') ? ['app:navigate', 'project-setup'] : undefined;
}

/** Another start of the program was handed over to this one: its window comes forward and shows what was asked for. */
export async function takeSecondStart(desktop: OwnDesktop, given: unknown): Promise<void> {
  // Whoever closes the program and opens it again at once would else wait in vain.
  if (isQuitting()) return startAfterwards(textsIn(given));
  // A print window may have kept the program running after its main window was closed.
  if (!desktop.mainWindow() && isMainWindowClosed()) await openMainWindow(desktop, Promise.resolve());
  const main = desktop.mainWindow();
  if (!main) return;
  await main.focus();
  const request = launchRequest(given);
  if (request) main.notify(...request);
}
