import { constants } from 'node:fs';
import { copyFile, mkdir, rm } from 'node:fs/promises';
import { basename, dirname, join, parse } from 'node:path';
import { couldNotBe } from '../core/errors.ts';
import { assertNotRecorded, isRecorded } from './recorded.ts';

/** Tries "plan.pdf", "plan (2).pdf" … until `write` succeeds; it must fail with EEXIST for an existing file. Returns the path used. */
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

/**
 * Copies a file into a folder without overwriting. A file that is already in the folder is not copied. Computers that share a company
 * may each have the folder on their own disk, so a recorded path is taken even if there is no file here.
 */
export async function copyInto(folder: string, source: string, filename = basename(source)): Promise<string> {
  if (dirname(source) === folder && !isRecorded(source)) return source;
  const copy = async (path: string) => {
    assertNotRecorded(path);
    await copyFile(source, path, constants.COPYFILE_EXCL);
    try {
      // A large file takes a while, and another computer may have recorded the path meanwhile.
      assertNotRecorded(path);
    } catch (error) {
      await rm(path);
      throw error;
    }
  };
  return mkdir(folder, { recursive: true })
    .then(() => underFreeName(folder, filename, copy))
    .catch(couldNotBe('copied', source));
}
