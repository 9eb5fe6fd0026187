import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { RecentProject } from '../contract/tile.ts';
import { atomicWriteSync } from '../service/core/atomic-write.ts';
import { desktop } from '../service/core/desktop.ts';

const MAX = 20;

const file = () => join(desktop().folders.userData, 'hbk-tiles-recent.json');

/** The takeoff projects opened last, most recent first, without those whose folder is gone. */
export function listRecents(): RecentProject[] {
  try {
    const entries = JSON.parse(readFileSync(file(), 'utf8')) as RecentProject[];
    return entries.filter(entry => typeof entry?.path === 'string' && existsSync(entry.path));
  } catch {
    return [];
  }
}

function save(entries: RecentProject[]): void {
  try {
    atomicWriteSync(file(), JSON.stringify(entries.slice(0, MAX), null, 2));
  } catch {
    // The list is a convenience: the former one stays, and the project opens all the same.
  }
}

const without = (path: string) => listRecents().filter(entry => entry.path !== path);

export const touchRecent = (path: string, name: string) => save([{ path, name, lastOpened: Date.now() }, ...without(path)]);
export const forgetRecent = (path: string) => save(without(path));
