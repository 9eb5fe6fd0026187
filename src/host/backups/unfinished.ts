import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';

const UNFINISHED = /^(\.staging-.*|backup-.*\.tmp)$/;
/** What SQLite keeps beside a database while that is in use. */
export const SIDECAR_SUFFIXES = ['-wal', '-shm', '-journal'];

/** Hands over a place for a file that nobody finds there after the work, whether it has moved on or the work has failed. */
export async function withUnfinished<T>(path: string, work: (path: string) => Promise<T>): Promise<T> {
  try {
    return await work(path);
  } finally {
    for (const ending of ['', ...SIDECAR_SUFFIXES]) await rm(path + ending, { force: true }).catch(() => {});
  }
}

/** Removes what a power cut has left of such files. Each may be as large as the database and be all that fills the disk. */
export async function removeUnfinished(folder: string, { olderThan = 0 } = {}): Promise<void> {
  for (const name of await readdir(folder).catch(() => [])) {
    if (!UNFINISHED.test(name)) continue;
    const path = join(folder, name);
    const about = await stat(path).catch(() => undefined);
    // Since a clock was set back, a file may bear a time still to come.
    if (about && Math.abs(Date.now() - about.mtimeMs) >= olderThan) await rm(path, { force: true }).catch(() => {});
  }
}
