import { statSync } from 'node:fs';
import type { FileDialog, files } from '../../contract/files.ts';
import type { Handlers } from '../../contract/operation.ts';
import type { Choosing } from '../../platform/desktop.ts';
import { saveDocument } from '../core/atomic-write.ts';
import { caller, mayWrite } from '../core/caller.ts';
import { desktop } from '../core/desktop.ts';
import {
  appDataRoots,
  assertSafePath,
  extension,
  isInside,
  isSaveTarget,
  rememberChosen,
  rememberChosenFiles,
  rememberSaveTarget,
} from './paths.ts';
import { rootFolder } from './project-folder.ts';

const WRITE_TEXT_EXTS = ['.csv', '.txt', '.iif', '.xml', '.json', '.md', '.html'];
const MAX_TEXT_BYTES = 50 * 1024 * 1024;

const choosing = ({ title, defaultPath, buttonLabel, filters }: FileDialog): Choosing => ({
  title,
  startPath: defaultPath,
  buttonLabel,
  filters,
});

export const fileDialogs: Handlers<typeof files, 'openFileDialog' | 'saveFileDialog' | 'writeTextFile' | 'getFileSize'> = {
  async openFileDialog(dialog = {}) {
    const { properties = ['openFile'] } = dialog;
    const several = properties.includes('multiSelections');
    const options = choosing({ ...dialog, filters: dialog.filters ?? [{ name: 'All Files', extensions: ['*'] }] });
    if (properties.includes('openDirectory')) {
      const folder = await desktop().chooseFolder(options, caller().window);
      if (folder === null) return null;
      rememberChosen([folder]);
      return [folder];
    }
    const paths = await desktop().chooseFiles({ ...options, several }, caller().window);
    rememberChosenFiles(paths);
    if (paths.length === 0) return null;
    return several ? paths : paths[0]!;
  },
  async saveFileDialog(dialog = {}) {
    const path = await desktop().choosePathToSave(choosing(dialog), caller().window);
    if (path !== null) rememberSaveTarget(path);
    return path;
  },

  writeTextFile(path, content) {
    if (typeof content !== 'string') throw new Error('content must be a string');
    const bytes = Buffer.byteLength(content);
    if (bytes > MAX_TEXT_BYTES) throw new Error('content too large (max 50 MB)');
    const type = typeof path === 'string' ? extension(path) : '';
    if (!WRITE_TEXT_EXTS.includes(type)) throw new Error(`file type not allowed: ${type}`);
    const target = assertSafePath(path);
    const { user } = caller();
    const isGuarded = (user && !mayWrite(user)) || [...appDataRoots(), rootFolder()].some(folder => isInside(target, folder));
    if (isGuarded && !isSaveTarget(target)) throw new Error('Choose where to save the file first');
    saveDocument(target, content, 0o644);
    return { ok: true, path, bytes };
  },
  getFileSize(path) {
    try {
      return statSync(assertSafePath(path)).size;
    } catch {
      return 0;
    }
  },
};
