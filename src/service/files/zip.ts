import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createWriteStream } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import { basename } from 'node:path';
import { pipeline as passing, type Readable, Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { crc32 } from 'node:zlib';
import { type Entry, getFileNameLowLevel, openPromise } from 'yauzl';
import { ZipFile } from 'yazl';

/** Writes under a temporary name first: at `path` there is a whole archive or what was there before. */
export async function writeZip(path: string, fill: (zip: ZipFile) => void): Promise<void> {
  const temporary = `${path}.${randomBytes(4).toString('hex')}.tmp`;
  const zip = new ZipFile();
  const output = zip.outputStream as Readable;
  // A file that cannot be read is told by the archive, not by its stream.
  zip.on('error', error => output.destroy(error as Error));
  const file = createWriteStream(temporary, { flush: true });
  // Once it is there it can be removed again: a file still being opened would stay behind.
  await once(file, 'open');
  const written = pipeline(output, file);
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
  /** Unpacked, in bytes. Reading fails when the entry holds more. */
  size: number;
  open(): Promise<Readable>;
}

/** Lets bytes through and fails at their end when they are not those that were packed. */
function checked({ crc32: packed }: Entry, name: string): Transform {
  let sum = 0;
  return new Transform({
    transform(part: Buffer, _encoding, pass) {
      sum = crc32(part, sum);
      pass(null, part);
    },
    flush: done => done(sum === packed ? null : new Error(`"${name}" is damaged in this archive`)),
  });
}

/** The files of an archive, one after the other. */
export async function* zipEntries(path: string): AsyncGenerator<ZipEntry> {
  const zip = await openPromise(path, { decodeStrings: false, lazyEntries: true }).catch(error => {
    // What the system says of a file is clear by itself.
    throw error.code ? error : new Error(`"${basename(path)}" is not a complete ZIP archive`);
  });
  for await (const entry of zip.eachEntry()) {
    const name = getFileNameLowLevel(entry.generalPurposeBitFlag, entry.fileNameRaw, entry.extraFields, false);
    const open = async () => passing(await zip.openReadStreamPromise(entry), checked(entry, name), () => {});
    if (!name.endsWith('/')) yield { name, size: entry.uncompressedSize, open };
  }
}
