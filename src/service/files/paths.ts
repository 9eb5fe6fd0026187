import { extname, isAbsolute, resolve, sep } from 'node:path';
import { desktop } from '../core/desktop.ts';
import { setting } from '../settings/store.ts';

/** Programs and scripts, which are never opened for a user who meant to look at a document. */
const PROGRAMS = new Set(
  '.exe .bat .cmd .com .scr .ps1 .psm1 .vbs .vbe .js .jse .wsf .wsh .hta .msi .msp .lnk .url .reg .cpl .jar .pif'.split(' '),
);

export const extension = (path: string) => extname(path).toLowerCase();

export const isInside = (path: string, folder: string) => path === folder || path.startsWith(folder.endsWith(sep) ? folder : folder + sep);

const userFolders = () => {
  const { home, documents, downloads, desktop: onDesktop, media = [], userData } = desktop().folders;
  return [home, documents, downloads, onDesktop, ...media, userData];
};

/** What users chose themselves since the start may lie anywhere: on a stick, on another disk, on the office's server. */
const chosen = new Set<string>();

export function rememberChosen(paths: readonly string[]): void {
  for (const path of paths) chosen.add(resolve(path));
}

/** The folders that belong to the application itself. */
export function appDataRoots(): string[] {
  const root = setting('root_folder');
  return root ? [desktop().folders.userData, root] : [desktop().folders.userData];
}

function insideOneOf(path: unknown, roots: string[]): string {
  if (typeof path !== 'string' || !path) throw new Error('invalid_path');
  const absolute = resolve(path);
  if (!roots.some(root => root && isInside(absolute, resolve(root)))) {
    throw new Error(`path_traversal: "${absolute}" is outside allowed directories`);
  }
  return absolute;
}

/** For every path that comes from a window: answers it made absolute, or refuses one that is neither in the user's own folders nor was chosen. */
export const assertSafePath = (path: unknown, ...further: string[]) => insideOneOf(path, [...userFolders(), ...chosen, ...further]);
/** For paths that the application wrote down itself. */
export const assertAppDataPath = (path: unknown) => insideOneOf(path, appDataRoots());
/** For a file that is about to leave by e-mail: one of the application's own, or a PDF that was made for the message. */
export const assertAttachablePath = (path: unknown) => insideOneOf(path, [...appDataRoots(), desktop().folders.temp]);
/** For a path put together from parts that may have come from outside. */
export const assertInside = (path: string, folder: string) => insideOneOf(path, [folder]);

export function assertExecSafe(path: string): void {
  // Windows opens "run.exe. " as "run.exe".
  const type = extension(path.replace(/[. ]+$/, ''));
  if (PROGRAMS.has(type)) throw new Error(`file type not allowed: ${type}`);
}

/** Names of devices, which Windows takes for the device whatever follows the dot. */
const DEVICE = /^(con|prn|aux|nul|com[0-9¹²³]|lpt[0-9¹²³])(\.|$)/i;

/** A relative path, of which every part can be a file or folder on any system; nothing where it leads elsewhere. */
export function usableRelativePath(path: string): string | undefined {
  const parts = path.split(/[\\/]/).filter(part => part !== '' && part !== '.');
  if (parts.length === 0 || parts.includes('..') || isAbsolute(path) || /^[a-z]:/i.test(path) || path.includes('\0')) return undefined;
  return parts.map(usableName).join(sep);
}

export function usableName(name: string): string {
  const allowed = name.replace(/[<>:"|?*\\/\x00-\x1f]/g, '_').replace(/[. ]+$/, end => '_'.repeat(end.length));
  return DEVICE.test(allowed) ? `_${allowed}` : allowed;
}
