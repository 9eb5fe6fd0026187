/*
 * Checks who may hold a project's lock and when it passes to someone else, through the lock calls
 * of the service and the files they keep in the locks folder. Tests either take locks themselves
 * or plant a lock file as another program would have left it. The clock stands at NOW, so the age
 * of a heartbeat is exact.
 */
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { LOCK_STALE_MS, releaseOwnLocks } from '../../src/host/storage/project-locks.ts';
import { startService, type TestService } from '../support/service.ts';

const DAY = 24 * 3_600_000;
const NOW = Date.parse('2026-06-01T12:00:00Z');
/**
 * A negative time lies ahead: ago(-60_000) is one minute after NOW.
 */
const ago = (time: number) => new Date(NOW - time).toISOString();

let service: TestService;
let locks: TestService['api']['projectLock'];
beforeEach(async () => {
  service = await startService();
  locks = service.api.projectLock;
  mkdirSync(join(service.userData, 'locks'));
  // Just Date is replaced; timers keep running, so awaited work can still finish.
  vi.useFakeTimers({ toFake: ['Date'], now: NOW });
});
afterEach(() => {
  vi.useRealTimers();
  service.close();
});

/**
 * Text is written as it stands, which allows a damaged file; an object becomes JSON.
 */
const lockedBy = (project: number, lock: object | string) =>
  writeFileSync(join(service.userData, 'locks', `project-${project}.lock`), typeof lock === 'string' ? lock : JSON.stringify(lock));

it("holds a project's lock until it is released", async () => {
  expect(await locks.status(1)).toEqual({ ok: true, held: false });
  expect(await locks.heartbeat(1)).toEqual({ ok: false, error: 'NOT_HELD' });
  const taken = await locks.acquire(1);
  expect(taken).toMatchObject({ ok: true, lock: { projectId: '1', machine: hostname(), pid: process.pid, tookOverStale: false } });
  // The same process is refused as well: acquiring twice does not renew a lock.
  expect(await locks.acquire(1)).toMatchObject({ ok: false, error: 'LOCKED_BY_OTHER' });
  vi.setSystemTime(NOW + 60_000);
  expect(await locks.heartbeat(1)).toMatchObject({ lock: { acquiredAt: ago(0), heartbeatAt: ago(-60_000) } });
  expect(await locks.release(1)).toEqual({ ok: true, released: true });
  expect(await locks.release(1)).toEqual({ ok: true, released: false });

  // 0 is a valid id and must not be taken for a missing one. The lock is left for releaseOwnLocks
  // to remove.
  await locks.acquire(0);
  releaseOwnLocks();
  expect(readdirSync(join(service.userData, 'locks'))).toEqual([]);
});

const ann = { lockedBy: 'ann', machine: 'office-2', pid: 7 };
// The limit itself still counts as live. An unreadable time protects the holder, a missing one
// does not. A process id on this computer outweighs a fresh heartbeat: 2 ** 30 belongs to no
// running process, while process.ppid is the running parent.
it.each([
  ['exactly five minutes ago', { ...ann, heartbeatAt: ago(LOCK_STALE_MS) }, false],
  ['a moment longer ago', { ...ann, heartbeatAt: ago(LOCK_STALE_MS + 1) }, true],
  ['at a time that cannot be read', { ...ann, heartbeatAt: 'soon' }, false],
  ['never', ann, true],
  ['a day ahead, by a clock that differs', { ...ann, heartbeatAt: ago(-DAY) }, false],
  ['years ahead', { ...ann, heartbeatAt: ago(-999 * DAY) }, true],
  ['just now, by a program on this computer that has crashed', { ...ann, machine: hostname(), pid: 2 ** 30, heartbeatAt: ago(0) }, true],
  ['just now, by another program on this computer', { ...ann, machine: hostname(), pid: process.ppid, heartbeatAt: ago(0) }, false],
])('hands a lock over when its holder was last seen %s: %s', async (_when, lock, isStale) => {
  // Two projects get the same lock because acquire may replace the first, and forceTake needs one
  // that is untouched.
  for (const project of [1, 2]) lockedBy(project, lock);
  expect(await locks.status(1)).toEqual({ ok: true, held: true, lock, stale: isStale });
  const [acquired, forced] = [await locks.acquire(1), await locks.forceTake(2)];
  if (isStale) {
    expect(acquired).toMatchObject({ ok: true, lock: { pid: process.pid, tookOverStale: true } });
    expect(forced).toMatchObject({ ok: true, lock: { forcedFrom: { lockedBy: 'ann', machine: lock.machine } } });
  } else {
    expect(acquired).toEqual({ ok: false, error: 'LOCKED_BY_OTHER', lock });
    expect(forced).toEqual({ ok: false, error: 'LIVE_LOCK', lock });
  }
});

it('takes over a damaged lock, and is safe against path traversal in the id', async () => {
  lockedBy(1, '{"pid": 7');
  expect(await locks.status(1)).toEqual({ ok: true, held: false });
  expect(await locks.forceTake(1)).toMatchObject({ ok: true, lock: { forcedFrom: null } });
  // Dots and slashes are dropped, so this id becomes 12x and its file stays in the locks folder.
  // An id of which nothing remains, such as "../", is refused.
  expect(await locks.acquire('12/../x' as never)).toMatchObject({ ok: true });
  expect(readdirSync(join(service.userData, 'locks')).sort()).toEqual(['project-1.lock', 'project-12x.lock']);
  expect(await locks.acquire('' as never)).toEqual({ ok: false, error: 'INVALID_PROJECT' });
  expect(await locks.acquire('../' as never)).toEqual({ ok: false, error: 'WRITE_FAILED', message: 'invalid projectId' });
  expect(await locks.forceTake('../' as never)).toEqual({ ok: false, error: 'invalid projectId' });
});

it('gives up on a lock that cannot be read', async () => {
  // A folder in place of the file makes reading fail in another way than a missing or damaged
  // lock, which could be taken.
  mkdirSync(join(service.userData, 'locks', 'project-9.lock'));
  expect(await locks.acquire(9)).toMatchObject({ ok: false, error: 'WRITE_FAILED' });
});
