import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';

const UNFINISHED = /^(\.staging-.*|backup-.*\.tmp)$/;
/** What SQLite keeps beside a database while that is in use. */
export const SIDECAR_SUFFIXES = ['-wal', '-shm', '-journal'];

/** Runs `work` with a temporary path, which is cleaned up afterwards whether it succeeds or fails. */
export async function withUnfinished<T>(path: string, work: (path: string) => Promise<T>): Promise<T> {
  try {
    return await work(path);
  } finally {
    for (const ending of ['', ...SIDECAR_SUFFIXES]) await rm(path + ending, { force: true }).catch(() => {});
  }
}

/** Deletes temporary files left by a crash or power cut. Each can be as large as the database and fill the disk. */
export async function removeUnfinished(folder: string, { olderThan = 0 } = {}): Promise<void> {
  for (const name of await readdir(folder).catch(() => [])) {
    if (!UNFINISHED.test(name)) continue;
    const path = join(folder, name);
    const about = await stat(path).catch(() => undefined);
    // A file's time can be in the future if the clock was set back.
    if (about && Math.abs(Date.now() - about.mtimeMs) >= olderThan) await rm(path, { force: true }).catch(() => {});
  }
}
