import { constants, statSync } from 'node:fs';
import { copyFile, mkdir } from 'node:fs/promises';
import { basename, dirname, join, parse } from 'node:path';
import { couldNotBe } from '../core/errors.ts';
import { assertSafePath } from './paths.ts';

export const isFile = (path: string) => statSync(path, { throwIfNoEntry: false })?.isFile() === true;

/** The file that a window wants to have copied, by its full path. */
export function pickedFile(path: unknown, missing = 'source file not found'): string {
  const source = assertSafePath(path);
  if (!isFile(source)) throw new Error(`${missing}: ${source}`);
  return source;
}

/** Tries "plan.pdf", "plan (2).pdf" … until `write` finds a name free: it must fail with EEXIST where a file stands. Answers the path taken. */
export async function underFreeName(folder: string, filename: string, write: (path: string) => Promise<unknown>): Promise<string> {
  const { name, ext } = parse(filename);
  for (let count = 1; ; count++) {
    const path = join(folder, count === 1 ? filename : `${name} (${count})${ext}`);
    try {
      await write(path);
      return path;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}

/** Copies a file into a folder, never over another file. One that already lies there stays where it is. */
export async function copyInto(folder: string, source: string, filename = basename(source)): Promise<string> {
  if (dirname(source) === folder) return source;
  return mkdir(folder, { recursive: true })
    .then(() => underFreeName(folder, filename, path => copyFile(source, path, constants.COPYFILE_EXCL)))
    .catch(couldNotBe('copied', source));
}
