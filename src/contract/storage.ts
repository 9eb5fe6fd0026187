import { admin, type Id, open, type Refusal, read, write } from './operation.ts';

export interface StorageMode {
  mode: 'local' | 'shared';
  dataRoot: string;
  isShared: boolean;
  configured: boolean;
}

export interface FolderCheck {
  name: string;
  ok: boolean;
  severity: 'error' | 'warn' | 'ok';
  message?: string;
}

/** Whether the company's data lie on this computer or in a folder that several computers share. */
export const storage = {
  getMode: open.unwrapped<() => StorageMode>(),
  /** Another one whenever another computer has written to the shared folder; null on a computer that works alone. */
  versionOfOthers: open.unwrapped<() => string | null>(),
  pickFolder: read.unwrapped<() => { ok: true; dataRoot: string } | { ok: false; cancelled: true }>(),
  probePath: read.unwrapped<(path: string) => { ok: boolean; checks: FolderCheck[] } | Refusal>(),
  setMode:
    admin.unwrapped<
      (chosen: {
        mode: 'local' | 'shared';
        dataRoot?: string;
      }) => { ok: true; mode: 'local' | 'shared'; dataRoot: string; relaunchRequired: true } | (Refusal & { checks?: FolderCheck[] })
    >(),
  /** "cancelled" when a window stays open for its unsaved work. */
  relaunch: read.unwrapped<() => { ok: true } | Refusal>(),
};

export interface ProjectLock {
  lockedBy: string;
  machine: string;
  acquiredAt: string;
  heartbeatAt: string;
  forcedFrom?: { lockedBy: string; machine: string; lastHeartbeat: string } | null;
  [more: string]: unknown;
}

type Locked = { ok: true; lock: ProjectLock } | (Refusal & { lock?: ProjectLock; message?: string });

/** Read-only users need no project lock and must not lock others out. */
export const projectLock = {
  acquire: write.unwrapped<(project: Id) => Locked>(),
  heartbeat: write.unwrapped<(project: Id) => Locked>(),
  /** Open, since it follows the sign-out; it only ever removes this computer's own lock. */
  release: open.unwrapped<(project: Id) => { ok: true; released: boolean } | Refusal>(),

  // No screen calls these.
  status: read.unwrapped<(project: Id) => { ok: true; held: false } | { ok: true; held: true; lock: ProjectLock; stale: boolean }>(),
  forceTake: write.unwrapped<(project: Id) => Locked>(),
};
