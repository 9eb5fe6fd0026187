import { admin, type Id, read, write } from './operation.ts';

/** "cancelled" when the user closed the chooser. */
export type Declined = { ok: false; reason: string };

export interface BackupFile {
  name: string;
  size: number;
  date: string;
}

export interface BackupFolder {
  folder: string;
  isDefault: boolean;
  exists: boolean;
  writable: boolean;
}

export type BundleCheck =
  | { ok: true; needsFullImport: true; bundlePath: string; manifest: { name: string } }
  | { ok: false; error: 'FILE_NOT_FOUND' | 'NOT_A_VALID_PROJECT_BUNDLE' | 'IMPORT_FAILED'; message?: string };

/** Backups of the company's data, bundles of one project, and the user's own data under privacy law. */
export const backup = {
  backupNow: read.bare<() => { ok: boolean; path?: string; size?: number; reason?: string; error?: string }>({ channel: 'backup:now' }),
  listBackups: read<() => BackupFile[]>({ channel: 'backup:list' }),
  exportBackup: read.bare<() => { ok: true; filePath: string; sizeBytes: number } | Declined>({ channel: 'backup:export' }),
  restoreBackup: admin.bare<() => { ok: true; safetyCopy: string } | Declined>({ channel: 'backup:restore' }),
  getBackupFolder: read<() => BackupFolder>({ channel: 'backup:get-folder' }),
  chooseBackupFolder: write.bare<() => { ok: true; folder: string } | Declined>({ channel: 'backup:choose-folder' }),
  resetBackupFolder: write<() => { ok: true; folder: string }>({ channel: 'backup:reset-folder' }),
  openBackupFolder: read<() => { ok: true; folder: string }>({ channel: 'backup:open-folder' }),

  exportProject: read.bare<(project: Id) => ({ success: true } & Record<string, unknown>) | { success: false; error: string }>({
    channel: 'project:export',
  }),
  importProject: write.bare<() => ({ success: true } & Record<string, unknown>) | { success: false; error: string }>({
    channel: 'project:import',
  }),
  browseProjectFolder: read<(folder: string) => unknown>({ channel: 'projects:browse-folder' }),
  pickProjectBrowseFolder: read<() => { ok: true; folder: string } | { ok: false; cancelled: true }>({
    channel: 'projects:pick-browse-folder',
  }),
  importProjectFromPath: read<(path: string) => BundleCheck>({ channel: 'projects:import-from-path' }),

  privacyExportData: read.bare<() => { ok: true; filePath: string; sizeBytes: number; tableCount: number } | Declined>({
    channel: 'privacy:export-data',
  }),
  privacyRequestDeleteToken: admin.bare<() => { token: string; expiresAt: number | string }>({ channel: 'privacy:request-delete-token' }),
  privacyDeleteAccount: admin.bare<(confirmed: { confirmationToken: string }) => { ok: true; deletedAt: string } | Declined>({
    channel: 'privacy:delete-account',
  }),
};
