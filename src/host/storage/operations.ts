import { isAbsolute, resolve } from 'node:path';
import type { Handlers } from '../../contract/operation.ts';
import type { storage } from '../../contract/storage.ts';
import { caller } from '../../service/core/caller.ts';
import { versionOfOthers } from '../../service/core/database.ts';
import { desktop } from '../../service/core/desktop.ts';
import { restart } from '../closing.ts';
import { probeSharedPath } from './shared-folder.ts';
import { activeDataRoot, readLocalConfig, resolveDataRoot, writeLocalConfig } from './storage-mode.ts';

const isPath = (value: unknown): value is string => typeof value === 'string' && value !== '';

/** The location of the company's data. A change takes effect at the next start, because open files belong to the old location. */
export const storageOperations: Handlers<typeof storage> = {
  getMode: () => ({ ...resolveDataRoot(), configured: readLocalConfig() !== undefined }),

  versionOfOthers: () => (activeDataRoot().isShared ? versionOfOthers() : null),

  async pickFolder() {
    const dataRoot = await desktop().chooseFolder({ title: 'Select shared company folder' }, caller().window);
    return dataRoot ? { ok: true, dataRoot } : { ok: false, cancelled: true };
  },

  probePath: async path => (isPath(path) ? probeSharedPath(path) : { ok: false, error: 'INVALID_PATH' }),

  async setMode(chosen) {
    const createdAt = new Date().toISOString();
    if (chosen?.mode !== 'shared') {
      const dataRoot = desktop().folders.userData;
      writeLocalConfig({ mode: 'local', dataRoot, createdAt });
      return { ok: true, mode: 'local', dataRoot, relaunchRequired: true };
    }
    if (!isPath(chosen.dataRoot)) return { ok: false, error: 'INVALID_PATH' };
    // The next start may have a different working directory.
    const dataRoot = isAbsolute(chosen.dataRoot) ? chosen.dataRoot : resolve(chosen.dataRoot);
    const { ok, checks } = await probeSharedPath(dataRoot);
    if (!ok) return { ok: false, error: 'PROBE_FAILED', checks };
    writeLocalConfig({ mode: 'shared', dataRoot, createdAt });
    return { ok: true, mode: 'shared', dataRoot, relaunchRequired: true };
  },

  relaunch: async () => ((await restart(desktop())) ? { ok: true } : { ok: false, error: 'cancelled' }),
};
