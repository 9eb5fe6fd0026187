import { constants, statSync } from 'node:fs';
import { copyFile, mkdir } from 'node:fs/promises';
import { basename, dirname, join, parse } from 'node:path';
import { errorText } from '../errors.ts';

const REASONS: Record<string, string> = {
  EBUSY: 'it is open in another program',
  EPERM: 'the system does not allow it',
  EACCES: 'the system does not allow it',
  ENOSPC: 'the disk is full',
  ENOENT: 'it is no longer there',
};

export const isFile = (path: string) => statSync(path, { throwIfNoEntry: false })?.isFile() === true;
const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code ?? '';

/** Tries "plan.pdf", "plan (2).pdf" … until `write` finds a name free: it must fail with EEXIST where a file stands. Answers the path taken. */
export async function underFreeName(folder: string, filename: string, write: (path: string) => Promise<unknown>): Promise<string> {
  const { name, ext } = parse(filename);
  for (let count = 1; ; count++) {
    const path = join(folder, count === 1 ? filename : `${name} (${count})${ext}`);
    try {
      await write(path);
      return path;
    } catch (error) {
      if (codeOf(error) !== 'EEXIST') throw error;
    }
  }
}

/** Copies a file into a folder, never over another file. One that already lies there stays where it is. */
export async function copyInto(folder: string, source: string, filename = basename(source)): Promise<string> {
  if (dirname(source) === folder) return source;
  await mkdir(folder, { recursive: true });
  try {
    return await underFreeName(folder, filename, path => copyFile(source, path, constants.COPYFILE_EXCL));
  } catch (error) {
    throw new Error(`"${basename(source)}" could not be copied: ${REASONS[codeOf(error)] ?? errorText(error)}`);
  }
}
