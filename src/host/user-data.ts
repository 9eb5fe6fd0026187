import { accessSync, appendFileSync, chmodSync, constants, copyFileSync, mkdirSync, readdirSync, statSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { renameOnceFreeSync } from '../service/core/atomic-write.ts';
import { errorText, fileReason } from '../service/core/errors.ts';
import { CannotStart } from './failure.ts';
import { APP_IDENTITY } from './identity.ts';

const PRIVATE = 0o700;
const DATABASE = 'harbrook.db';
/** The write-ahead log holds the latest changes and must be copied with the database. */
const JOURNAL = `${DATABASE}-wal`;
const OLD_NAMES = /^(harbrook|hbks)/i;
/** Internal folders of the old version's browser engine. */
const ENGINE_FOLDERS = new Set([
  'cache',
  'code cache',
  'gpucache',
  'dawncache',
  'local storage',
  'session storage',
  'indexeddb',
  'blob_storage',
  'shared dictionary',
]);

export interface UserData {
  path: string;
  /** A folder named by the environment: nothing is shared with the user's own data. */
  isolated: boolean;
}

/** Finds the user-data folder, and migrates an older version's data into it once. */
export function pinUserDataFolder(): UserData {
  const isolated = process.env.HBKS_USERDATA_OVERRIDE;
  if (isolated) {
    try {
      makeWritable(isolated);
      return { path: isolated, isolated: true };
    } catch (error) {
      console.error('[userData] HBKS_USERDATA_OVERRIDE failed:', error);
    }
  }
  const home = process.platform === 'darwin' ? join(homedir(), 'Library', 'Application Support') : join(homedir(), '.config');
  const root = process.env.APPDATA || home;
  const path = join(root, APP_IDENTITY.USER_DATA_FOLDER);
  try {
    makeWritable(path);
  } catch (error) {
    throw new CannotStart(`Tessaline keeps its data in ${path}, but ${fileReason(error)}.`);
  }
  closeToOthers(path);
  if (!holdsDatabase(path)) takeOverOldData(root, path);
  return { path, isolated: false };
}

function makeWritable(folder: string): void {
  mkdirSync(folder, { recursive: true, mode: PRIVATE });
  accessSync(folder, constants.W_OK);
}

/** Earlier versions made the folder readable for every account of the computer. */
function closeToOthers(folder: string): void {
  try {
    chmodSync(folder, PRIVATE);
  } catch (error) {
    console.warn(`[userData] other accounts may be able to read ${folder}: ${errorText(error)}`);
  }
}

const sizeOf = (path: string) => statSync(path, { throwIfNoEntry: false })?.size ?? 0;

function holdsDatabase(folder: string): boolean {
  try {
    return sizeOf(join(folder, DATABASE)) > 0;
  } catch {
    return false;
  }
}

function oldFolders(root: string): string[] {
  const found: { path: string; changed: number }[] = [];
  try {
    for (const name of readdirSync(root)) {
      const path = join(root, name);
      if (name === APP_IDENTITY.USER_DATA_FOLDER || !OLD_NAMES.test(name) || !holdsDatabase(path)) continue;
      found.push({ path, changed: statSync(join(path, DATABASE)).mtimeMs });
    }
  } catch {
    // What was found so far counts.
  }
  return found.sort((a, b) => b.changed - a.changed).map(({ path }) => path);
}

function takeOverOldData(root: string, path: string): void {
  const [source] = oldFolders(root);
  if (!source) return;
  try {
    copyMissing(source, path, name => !ENGINE_FOLDERS.has(name.toLowerCase()) && !name.startsWith(DATABASE));
    writeFileSync(join(path, '.migrated-from'), `${source}\nmigrated at ${new Date().toISOString()}\n`);
    // Copy the database last: as long as it is missing, the next start repeats the migration.
    if (sizeOf(join(source, JOURNAL)) > 0) copyWhole(join(source, JOURNAL), join(path, JOURNAL));
    copyWhole(join(source, DATABASE), join(path, DATABASE));
  } catch (error) {
    const text = (error instanceof Error && error.stack) || String(error);
    try {
      appendFileSync(join(root, 'hbk-migration-error.log'), `${new Date().toISOString()}  ${text}\n`);
    } catch {
      // The original error is thrown below.
    }
    // Starting with an empty database would hide the old data permanently.
    throw new CannotStart(
      `The data of your earlier version in ${source} could not be copied completely (${fileReason(error)}); it is unchanged, and the next start tries again.`,
    );
  }
}

function copyMissing(from: string, to: string, wanted: (name: string) => boolean = () => true): void {
  mkdirSync(to, { recursive: true });
  for (const entry of readdirSync(from, { withFileTypes: true })) {
    const [source, target] = [join(from, entry.name), join(to, entry.name)];
    if (!wanted(entry.name)) continue;
    if (entry.isDirectory()) copyMissing(source, target);
    else if (entry.isFile() && !statSync(target, { throwIfNoEntry: false })) copyWhole(source, target);
  }
}

/** Copies atomically, so that an interruption leaves no partial file. */
function copyWhole(source: string, target: string): void {
  const unfinished = `${target}.copying`;
  copyFileSync(source, unfinished);
  renameOnceFreeSync(unfinished, target);
}
