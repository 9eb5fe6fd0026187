import { randomBytes } from 'node:crypto';
import { basename, join } from 'node:path';
import type { TakeoffProject } from '../contract/tile.ts';
import { fileReason } from '../service/core/errors.ts';
import { isFile } from '../service/files/paths.ts';
import { touchRecent } from './recents.ts';
import { openStore, type ProjectRow, STORE_FILE, type Store } from './store.ts';

export const MANIFEST_FILE = 'manifest.json';

/** One takeoff project is open at a time, for all windows. */
let active: { project: TakeoffProject; store: Store } | undefined;

export const isProjectFolder = (path: string) => isFile(join(path, MANIFEST_FILE)) && isFile(join(path, STORE_FILE));

/** Opening a store creates it, so a folder must be known to be a project first. */
export function openProjectStore(path: string): { store: Store; info: ProjectRow } {
  if (!isProjectFolder(path)) throw new Error(`"${basename(path)}" is not a takeoff project. Choose a folder that an import has made.`);
  let store: Store | undefined;
  try {
    store = openStore(path);
    const info = store.getProjectInfo();
    if (!info) throw new Error('its database is empty');
    return { store, info };
  } catch (error) {
    store?.close();
    const isLocked = (error as { code?: string }).code === 'SQLITE_BUSY';
    const reason = isLocked
      ? 'an earlier version of this program has it open on another computer. Close it there first.'
      : fileReason(error);
    throw new Error(`"${basename(path)}" could not be opened: ${reason}`, { cause: error });
  }
}

/** When the folder is refused, the project that was open stays open. */
export function openProject(path: string): TakeoffProject {
  const { store, info } = openProjectStore(path);
  closeActive();
  active = { store, project: { path, name: info.name, pageCount: info.total_pages, key: randomBytes(12).toString('hex') } };
  touchRecent(path, info.name);
  return active.project;
}

export function closeActive(): void {
  active?.store.close();
  active = undefined;
}

export const othersHaveWritten = (): boolean => active?.store.othersHaveWritten() ?? false;

export const getActive = (): TakeoffProject | null => active?.project ?? null;

/** The key keeps a window that still shows an earlier project from writing into the one that is open now. */
export function activeStore(key: string): Store {
  if (!active || active.project.key !== key) throw new Error('No project is open');
  return active.store;
}
