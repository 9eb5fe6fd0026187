import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { hostname, userInfo } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Handlers, Id } from '../../contract/operation.ts';
import type { ProjectLock, projectLock } from '../../contract/storage.ts';
import { atomicWriteSync } from '../../service/core/atomic-write.ts';
import { errorText } from '../../service/core/errors.ts';
import { activeDataRoot } from './storage-mode.ts';

export const LOCK_STALE_MS = 300_000;
const DAY = 24 * 3_600_000;
/** Another computer may be in the middle of writing a lock that cannot be read yet. */
const READ_RETRY_MS = 100;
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

/** An unreadable lock file does not block the project. */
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
const isAbandoned = (lock: ProjectLock) => isStale(lock) || (lock.machine === hostname() && !isRunning(Number(lock.pid)));
/** A project's lock only warns, so it can also be taken over when its date is so far ahead that a clock must have been wrong. */
const canTakeOver = (lock: ProjectLock) => isAbandoned(lock) || Date.parse(lock.heartbeatAt) - Date.now() > DAY;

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

/** Not recursive: an unreachable shared folder must not be recreated empty. */
function makeFolder(path: string): void {
  try {
    mkdirSync(path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
  }
}

/** Creates the file exclusively. Returns false if it exists. */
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
 * Deletes a stale lock if it is unchanged since it was read. Only one computer at a time does this, so that none deletes a lock that
 * another has just acquired.
 */
async function removeStaleLock(path: string, text: string, shouldWait: boolean): Promise<void> {
  const clearing = `${path}.clearing`;
  if (!create(clearing, '')) {
    await pause(READ_RETRY_MS);
    if (shouldWait) return;
  }
  if (readText(path) === text) rmSync(path, { force: true });
  rmSync(clearing, { force: true });
}

const heldLocks = new Set<Id | string>();

/** Acquires a free project. Of concurrent attempts one succeeds; the others get the existing lock. */
async function acquireLock(
  project: Id | string,
  lockAfter: (last: ProjectLock | undefined) => ProjectLock,
  isFree = canTakeOver,
): Promise<{ taken: boolean; lock: ProjectLock }> {
  const path = lockPath(project);
  makeFolder(dirname(path));
  for (let attempt = 1; ; attempt++) {
    let text = readText(path);
    if (text !== undefined && !parsed(text)) {
      await pause(READ_RETRY_MS);
      text = readText(path);
    }
    const last = parsed(text);
    if (last && !isFree(last)) return { taken: false, lock: last };
    // Do not wait for a computer that died while removing the lock.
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

/** Records which computer is working on a project. A lock without a heartbeat for five minutes, or of a program that crashed, can be taken over. */
export const projectLocks: Handlers<typeof projectLock> = {
  status(project) {
    const lock = readLock(project);
    return lock ? { ok: true, held: true, lock, stale: canTakeOver(lock) } : { ok: true, held: false };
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

/** Runs `work` under a company-wide lock, one computer at a time. */
export async function withCompanyLock<T>(lockName: string, work: () => Promise<T>): Promise<T> {
  while (!(await acquireLock(lockName, () => newLock(lockName), isAbandoned)).taken) await pause(READ_RETRY_MS);
  try {
    return await work();
  } finally {
    release(lockName);
  }
}

/** Called on quit, because the windows may not have had time to release their locks. */
export function releaseOwnLocks(): void {
  for (const project of [...heldLocks]) release(project);
}
