import { appendFileSync, existsSync, readFileSync, realpathSync, statSync } from 'node:fs';
import { basename, dirname, extname, isAbsolute, join, relative, resolve, sep } from 'node:path';
import { safeJsonParse } from '../../rules/values/values.ts';
import { database, isDatabaseOpen } from '../core/database.ts';
import { desktop } from '../core/desktop.ts';
import { setting } from '../settings/store.ts';

/** Executable file types, which are never opened as documents. */
const PROGRAMS = new Set(
  `.exe .bat .cmd .com .scr .ps1 .psm1 .vbs .vbe .js .jse .wsf .wsh .hta .msi .msp .lnk .url .reg .cpl .jar .pif
   .msc .chm .scf .desktop .sh .command .app .py`.split(/\s+/),
);

export const extension = (path: string) => extname(path).toLowerCase();

export const isFile = (path: string) => statSync(path, { throwIfNoEntry: false })?.isFile() === true;

export const isInside = (path: string, folder: string) => path === folder || path.startsWith(folder.endsWith(sep) ? folder : folder + sep);

const userFolders = () => {
  const { home, documents, downloads, desktop: onDesktop, media = [], userData } = desktop().folders;
  return [home, documents, downloads, onDesktop, ...media, userData];
};

/** Paths picked by the user may be anywhere: a USB stick, another disk, a file server. */
const chosen = new Set<string>();
const chosenToSave = new Set<string>();

export function rememberChosen(paths: readonly string[]): void {
  for (const path of paths) chosen.add(resolve(path));
}

export function rememberSaveTarget(path: string): void {
  chosen.add(resolve(path));
  chosenToSave.add(resolve(path));
}
export const isSaveTarget = (path: string) => chosenToSave.has(resolve(path));

/** One JSON text a line. */
const CHOSEN_FILES = 'chosen-files.jsonl';
const chosenFilesList = () => join(desktop().folders.userData, CHOSEN_FILES);

/** Records store the paths of chosen files and of files under a root folder, so those outside the user's folders are remembered beyond this start. */
export function rememberChosenFiles(paths: readonly string[]): void {
  const outside = paths.map(path => resolve(path)).filter(path => !userFolders().some(folder => isInside(path, folder)));
  const lines = outside.filter(path => !wasChosenEarlier(path)).map(path => `${JSON.stringify(path)}\n`);
  if (lines.length > 0) appendFileSync(chosenFilesList(), lines.join(''), { mode: 0o600 });
}

function wasChosenEarlier(path: string): boolean {
  const lines = existsSync(chosenFilesList()) ? readFileSync(chosenFilesList(), 'utf8').split('\n') : [];
  return lines.map(line => safeJsonParse<string>(line, '')).some(earlier => earlier !== '' && isInside(path, earlier));
}

/** In the user-data folder: databases, backups, keys, tokens, the storage mode and the browser's profile with its session. */
const PROGRAM_FILES = /^(harbrook\.db.*|backups|browser(-print)?|(local|config)\.json|(chosen|found)-files\.jsonl|.*\.(key|enc|bin))$/i;
const BACKUP_NAME = /^backup-.*\.zip/i;
/** Beside a database: one that was damaged and set aside, and copies that are not finished. */
const DATABASE_COPY = /^(corrupted-|\.staging-)/i;

function realPath(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    return path;
  }
}

/** Whoever could read or replace one of these could make themselves an administrator. */
export function isProgramFile(path: string): boolean {
  const real = realPath(path);
  const [inUserData = ''] = relative(realPath(desktop().folders.userData), real).split(sep);
  if (PROGRAM_FILES.test(inUserData) || DATABASE_COPY.test(inUserData)) return true;
  if (!isDatabaseOpen()) return false;
  const databaseFile = realPath(resolve(database().name));
  const folder = dirname(databaseFile);
  const besideDatabase = relative(folder, real);
  if (real.startsWith(databaseFile) || DATABASE_COPY.test(besideDatabase)) return true;
  // Backups also lie in a folder of the administrator's choice, and beside a shared database.
  const backupFolders = [setting('backup_folder'), join(folder, 'backups')].filter(Boolean).map(realPath);
  return (
    isInside(real, join(folder, 'backups', 'pre-migration')) || (BACKUP_NAME.test(basename(real)) && backupFolders.includes(dirname(real)))
  );
}

/** The folders that belong to the application itself. */
export function appDataRoots(): string[] {
  const root = setting('root_folder');
  return root ? [desktop().folders.userData, root] : [desktop().folders.userData];
}

const isInsideOneOf = (path: string, roots: readonly string[]) => roots.some(root => root && isInside(path, resolve(root)));

/** Whether a path is in the user's folders or was picked in a file dialog. Does not access the file. */
export function isKnownPath(path: string, ...further: string[]): boolean {
  const absolute = resolve(path);
  return isInsideOneOf(absolute, [...userFolders(), ...appDataRoots(), ...chosen, ...further]) || wasChosenEarlier(absolute);
}

function insideOneOf(path: unknown, roots: string[], isAllowed: (path: string) => boolean = () => false): string {
  if (typeof path !== 'string' || !path) throw new Error('invalid_path');
  const absolute = resolve(path);
  if (!isInsideOneOf(absolute, roots) && !isAllowed(absolute)) {
    throw new Error(`path_traversal: "${absolute}" is outside allowed directories`);
  }
  if (isProgramFile(absolute)) throw new Error(`"${basename(absolute)}" is one of the program's own files and cannot be used here`);
  return absolute;
}

/**
 * Use for every path that comes from a window. Returns it as an absolute path, or throws if it is outside the user's folders and was
 * not picked in a file dialog.
 */
export const assertSafePath = (path: unknown, ...further: string[]) => insideOneOf(path, further, isKnownPath);

/** The same for a file to be read, which must be there. */
export function pickedFile(path: unknown, missing = 'source file not found'): string {
  const source = assertSafePath(path);
  if (!isFile(source)) throw new Error(`${missing}: ${source}`);
  return source;
}

/** For a file that is about to leave by e-mail: one of the application's own, or a PDF that was made for the message. */
export const assertAttachablePath = (path: unknown) => insideOneOf(path, [...appDataRoots(), desktop().folders.temp]);
/** Guards against path traversal in a path built from untrusted parts. */
export const assertInside = (path: string, folder: string) => insideOneOf(path, [folder]);

export function assertExecSafe(path: string): void {
  // Windows opens "run.exe. " as "run.exe".
  const type = extension(path.replace(/[. ]+$/, ''));
  if (PROGRAMS.has(type)) throw new Error(`file type not allowed: ${type}`);
}

/** Reserved device names on Windows, with any extension. */
const DEVICE = /^(con|prn|aux|nul|com[0-9¹²³]|lpt[0-9¹²³])(\.|$)/i;

/** A relative path whose segments are valid on every system; undefined if it would escape its folder. */
export function usableRelativePath(path: string): string | undefined {
  const parts = path.split(/[\\/]/).filter(part => part !== '' && part !== '.');
  if (parts.length === 0 || parts.includes('..') || isAbsolute(path) || /^[a-z]:/i.test(path) || path.includes('\0')) return undefined;
  return parts.map(usableName).join(sep);
}

export function usableName(name: string): string {
  const allowed = name.replace(/[<>:"|?*\\/\x00-\x1f]/g, '_').replace(/[. ]+$/, end => '_'.repeat(end.length));
  return DEVICE.test(allowed) ? `_${allowed}` : allowed;
}
