import { letGo, mayLeave } from '../../kit/dialogs/unsaved.ts';

const ATTEMPTED = '__hbk_reload_attempted';

/** Reloads the window. It asks first while something typed is not saved. */
export async function reloadApp(): Promise<boolean> {
  if (!(await mayLeave())) return false;
  letGo();
  location.reload();
  return true;
}

/** Whether an error message says that a code chunk failed to load. */
export const isChunkLoadError = (message: string): boolean =>
  /ChunkLoadError|Loading chunk|Failed to fetch dynamically imported module|Importing a module script failed/i.test(message);

/** Reloads after a code chunk failed to load, at most once per window. Returns whether it reloads. */
export async function reloadOnce(): Promise<boolean> {
  try {
    if (sessionStorage.getItem(ATTEMPTED)) return false;
    sessionStorage.setItem(ATTEMPTED, '1');
  } catch {
    return false;
  }
  return reloadApp();
}
