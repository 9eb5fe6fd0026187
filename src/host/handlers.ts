import type { Handlers } from '../contract/operation.ts';
import type { windows } from '../contract/windows.ts';
import type { DesktopWindow } from '../platform/desktop.ts';
import { caller } from '../service/core/caller.ts';
import { desktop } from '../service/core/desktop.ts';
import type { HandlerTable } from '../service/core/dispatcher.ts';
import { backupFolder } from './backups/backup-folder.ts';
import { fullBackup } from './backups/full-backup.ts';
import { restore } from './backups/restore.ts';
import { guarded, requestClose, setUnsaved } from './closing.ts';
import { clearErrorLog, databasePath, diagnostics, errorLogEnd, logWindowError, version } from './diagnostics.ts';
import { openExternal } from './links.ts';
import { storageOperations } from './storage/operations.ts';
import { projectLocks } from './storage/project-locks.ts';
import { tileOperations } from './tile-engine.ts';
import { updateOperations } from './updates/operations.ts';

const main = () => desktop().mainWindow();
const own = () => caller().window;
const toggleMaximized = async (window: DesktopWindow) => ((await window.isMaximized()) ? window.restore() : window.maximize());

const application: Handlers<typeof windows> = {
  getVersion: version,
  getDbPath: databasePath,
  getDiagnostics: diagnostics,
  getErrorLog: errorLogEnd,
  clearErrorLog,
  logRendererError: logWindowError,
  openExternal: address => openExternal(desktop(), address),
  async navigateTo(module) {
    if (typeof module !== 'string' || !module) return { ok: false, error: 'moduleId required' };
    const window = main();
    if (!window) return { ok: false, error: 'main window unavailable' };
    await window.focus().catch(() => {});
    window.notify('app:navigate', module);
    return { ok: true };
  },
  openTakeoffWindow({ title = 'Takeoff' } = {}) {
    let opened: DesktopWindow | undefined;
    const path = `/?popout=1&title=${encodeURIComponent(`${title} — Takeoff`)}`;
    const events = guarded(desktop(), () => opened!);
    void desktop()
      .openWindow({ path, bounds: { width: 1300, height: 860 }, events })
      .then(window => {
        opened = window;
      });
    return { success: true };
  },

  minimizeWindow: () => main()?.minimize(),
  maximizeWindow: async () => void (main() && (await toggleMaximized(main()!))),
  // Returns at once, because the unsaved-changes dialog may stay open for a long time.
  closeWindow: () => void (main() && requestClose(desktop(), main()!)),
  isMaximized: () => main()?.isMaximized() ?? false,
  selfMinimize: () => own()?.minimize(),
  selfMaximize: async () => void (own() && (await toggleMaximized(own()!))),
  selfClose: () => void (own() && requestClose(desktop(), own()!)),
  /** The browser has no always-on-top mode. */
  selfToggleAlwaysOnTop: () => false,
  setUnsavedChanges: async unsaved => void (own() && (await setUnsaved(own()!, Boolean(unsaved)))),
};

/** Operations handled by the host instead of the service. */
export const hostHandlers: HandlerTable[] = [
  application,
  backupFolder,
  fullBackup,
  restore,
  { storage: storageOperations, projectLock: projectLocks },
  tileOperations,
  updateOperations,
];
