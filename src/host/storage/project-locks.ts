import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { hostname, userInfo } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { ProjectLock, projectLock } from '../../contract/accounts.ts';
import type { Handlers, Id } from '../../contract/operation.ts';
import { atomicWriteSync } from '../../service/core/atomic-write.ts';
import { errorText } from '../../service/core/errors.ts';
import { activeDataRoot } from './storage-mode.ts';

export const LOCK_STALE_MS = 300_000;
/** Another computer may be in the middle of writing a lock that cannot be read yet. */
const UNTIL_WRITTEN = 100;
const UNREADABLE_ATTEMPTS = 10;

function lockPath(project: Id | string): string {
  const name = String(project).replace(/[^A-Za-z0-9_-]/g, '');
  if (!name) throw new Error('invalid projectId');
  return join(activeDataRoot().dataRoot, 'locks', `project-${name}.lock`);
}

function readText(path: string): string | undefined {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return undefined;
  }
}

function parsed(text: string | undefined): ProjectLock | undefined {
  try {
    return JSON.parse(text!) ?? undefined;
  } catch {
    return undefined;
  }
}

/** What cannot be read keeps nobody from a project. */
function readLock(project: Id | string): ProjectLock | undefined {
  try {
    return parsed(readText(lockPath(project)));
  } catch {
    return undefined;
  }
}
const written = (lock: object) => JSON.stringify(lock, null, 2);
const isOurs = (lock: ProjectLock) => lock.pid === process.pid && lock.machine === hostname();
const isStale = (lock: ProjectLock) => !lock.heartbeatAt || Date.now() - Date.parse(lock.heartbeatAt) > LOCK_STALE_MS;

function userName(): string {
  try {
    return userInfo().username || 'unknown';
  } catch {
    return 'unknown';
  }
}

function newLock(project: Id | string) {
  const now = new Date().toISOString();
  return { projectId: String(project), lockedBy: userName(), machine: hostname(), acquiredAt: now, heartbeatAt: now, pid: process.pid };
}

/** The folder around it is never made: a shared one that is out of reach would come back as an empty one. */
function makeFolder(path: string): void {
  try {
    mkdirSync(path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
  }
}

/** Only one of all computers can create the file. False for the others. */
function create(path: string, text: string): boolean {
  try {
    writeFileSync(path, text, { flag: 'wx' });
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false;
    throw error;
  }
}

/**
 * Removes a lock that has lost its meaning, if it is still the one that was read. One computer at a time does so: none removes
 * the new lock of a faster one.
 */
async function removeStaleLock(path: string, text: string, shouldWait: boolean): Promise<void> {
  const clearing = `${path}.clearing`;
  if (!create(clearing, '')) {
    await pause(UNTIL_WRITTEN);
    if (shouldWait) return;
  }
  if (readText(path) === text) rmSync(path, { force: true });
  rmSync(clearing, { force: true });
}

const heldLocks = new Set<Id | string>();

/** Takes a project that nobody works on. Of all who try at once, one succeeds; the others get the lock that is in the way. */
async function acquireLock(
  project: Id | string,
  lockAfter: (last: ProjectLock | undefined) => ProjectLock,
  isOver = isStale,
): Promise<{ taken: boolean; lock: ProjectLock }> {
  const path = lockPath(project);
  makeFolder(dirname(path));
  for (let attempt = 1; ; attempt++) {
    let text = readText(path);
    if (text !== undefined && !parsed(text)) {
      await pause(UNTIL_WRITTEN);
      text = readText(path);
    }
    const last = parsed(text);
    if (last && !isOver(last)) return { taken: false, lock: last };
    // A computer that fell silent in the middle of it is not waited for.
    if (text !== undefined) await removeStaleLock(path, text, attempt < 20);
    const lock = lockAfter(last);
    if (create(path, written(lock))) {
      heldLocks.add(project);
      return { taken: true, lock };
    }
    // Something is there that cannot be read: another user's file, or a folder.
    if (text === undefined && attempt >= UNREADABLE_ATTEMPTS && readText(path) === undefined)
      throw new Error(`The lock file ${path} cannot be read`);
  }
}

/** Marks which computer works on a project. A holder that gives no sign of life for five minutes loses it to whoever asks. */
export const projectLocks: Handlers<typeof projectLock> = {
  status(project) {
    const lock = readLock(project);
    return lock ? { ok: true, held: true, lock, stale: isStale(lock) } : { ok: true, held: false };
  },

  async acquire(project) {
    if (!project && project !== 0) return { ok: false, error: 'INVALID_PROJECT' };
    try {
      const { taken, lock } = await acquireLock(project, last => ({
        ...newLock(project),
        userId: null,
        tookOverStale: last !== undefined,
      }));
      return taken ? { ok: true, lock } : { ok: false, error: 'LOCKED_BY_OTHER', lock };
    } catch (error) {
      return { ok: false, error: 'WRITE_FAILED', message: errorText(error) };
    }
  },

  heartbeat(project) {
    const lock = readLock(project);
    if (!lock) return { ok: false, error: 'NOT_HELD' };
    if (!isOurs(lock)) return { ok: false, error: 'NOT_OWNER', lock };
    const renewed = { ...lock, heartbeatAt: new Date().toISOString() };
    atomicWriteSync(lockPath(project), written(renewed));
    return { ok: true, lock: renewed };
  },

  release,

  async forceTake(project) {
    const { taken, lock } = await acquireLock(project, last => {
      const forcedFrom = last ? { lockedBy: last.lockedBy, machine: last.machine, lastHeartbeat: last.heartbeatAt } : null;
      return { ...newLock(project), forcedFrom };
    });
    return taken ? { ok: true, lock } : { ok: false, error: 'LIVE_LOCK', lock };
  },
};

function release(project: Id | string): { ok: true; released: boolean } | { ok: false; error: string } {
  heldLocks.delete(project);
  const lock = readLock(project);
  if (!lock) return { ok: true, released: false };
  if (!isOurs(lock)) return { ok: false, error: 'NOT_OWNER' };
  rmSync(lockPath(project), { force: true });
  return { ok: true, released: true };
}

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}

/** Lets one computer after the other do this with the whole company. */
export async function withCompanyLock<T>(lockName: string, work: () => Promise<T>): Promise<T> {
  const isOver = (lock: ProjectLock) => isStale(lock) || (lock.machine === hostname() && !isRunning(Number(lock.pid)));
  while (!(await acquireLock(lockName, () => newLock(lockName), isOver)).taken) await pause(UNTIL_WRITTEN);
  try {
    return await work();
  } finally {
    release(lockName);
  }
}

/** At the end of the program, whose windows may not have had the time to do it. */
export function releaseOwnLocks(): void {
  for (const project of [...heldLocks]) release(project);
}
