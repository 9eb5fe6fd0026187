import { randomBytes } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { getFileNameLowLevel, openPromise } from 'yauzl';
import { ZipFile } from 'yazl';

/** Writes under a temporary name first: at `path` there is a whole archive or what was there before. */
export async function writeZip(path: string, fill: (zip: ZipFile) => void): Promise<void> {
  const temporary = `${path}.${randomBytes(4).toString('hex')}.tmp`;
  const zip = new ZipFile();
  const output = zip.outputStream as Readable;
  // A file that cannot be read is told by the archive, not by its stream.
  zip.on('error', error => output.destroy(error as Error));
  const written = pipeline(output, createWriteStream(temporary));
  try {
    try {
      fill(zip);
      zip.end();
    } catch (error) {
      output.destroy(error as Error);
    }
    await written;
    await rename(temporary, path);
  } catch (error) {
    await rm(temporary, { force: true });
    throw error;
  }
}

export interface ZipEntry {
  /** As it stands in the archive: it may lead anywhere. */
  name: string;
  open(): Promise<Readable>;
}

/** The files of an archive, one after the other. */
export async function* zipEntries(path: string): AsyncGenerator<ZipEntry> {
  const zip = await openPromise(path, { decodeStrings: false, lazyEntries: true });
  for await (const entry of zip.eachEntry()) {
    const name = getFileNameLowLevel(entry.generalPurposeBitFlag, entry.fileNameRaw, entry.extraFields, false);
    if (!name.endsWith('/')) yield { name, open: () => zip.openReadStreamPromise(entry) };
  }
}
