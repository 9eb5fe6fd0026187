import { randomBytes } from 'node:crypto';
import { closeSync, fsyncSync, openSync, renameSync, rmSync, type WriteFileOptions, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

/** A reader of the file sees the old content or the new one, never half of it, whatever happens in between. */
export function atomicWriteSync(target: string, data: string | Uint8Array, options?: WriteFileOptions): void {
  const temporary = join(dirname(target), `.${basename(target)}.${randomBytes(6).toString('hex')}.tmp`);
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
      // The failure of the write is the one to tell.
    }
    throw error;
  }
}
