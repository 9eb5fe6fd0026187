import { randomBytes } from 'node:crypto';
import {
  accessSync,
  closeSync,
  constants,
  fsyncSync,
  openSync,
  renameSync,
  rmSync,
  statSync,
  type WriteFileOptions,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { couldNotBe } from './errors.ts';

/** Writes a file atomically: readers see the old or the new content, even after a crash. */
export function atomicWriteSync(target: string, data: string | Uint8Array, options?: WriteFileOptions): void {
  // Shortened, so that a name of full length still has room for the ending.
  const temporary = join(dirname(target), `.${basename(target).slice(0, 60)}.${randomBytes(6).toString('hex')}.tmp`);
  try {
    writeFileSync(temporary, data, options);
    if (process.platform !== 'win32') {
      const file = openSync(temporary, 'r+');
      try {
        fsyncSync(file);
      } finally {
        closeSync(file);
      }
    }
    renameSync(temporary, target);
  } catch (error) {
    try {
      rmSync(temporary, { force: true });
    } catch {
      // Report the write error, not the cleanup error.
    }
    throw error;
  }
}

/** Writes a document where the user wants it. A failure leaves the file that was there, and never half of the new one. */
export function saveDocument(path: string, data: string | Uint8Array, mode = 0o666): void {
  try {
    const replaced = statSync(path, { throwIfNoEntry: false });
    // An atomic rename would replace even a read-only file.
    if (replaced) accessSync(path, constants.W_OK);
    atomicWriteSync(path, data, { mode: replaced ? replaced.mode & 0o777 : mode });
  } catch (error) {
    couldNotBe('saved', path)(error);
  }
}
