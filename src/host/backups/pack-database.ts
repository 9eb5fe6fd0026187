import { createReadStream } from 'node:fs';
import { open, rename, stat } from 'node:fs/promises';
import { promisify } from 'node:util';
import { constants, crc32, deflateRaw } from 'node:zlib';
import { writeZip } from '../../service/files/zip.ts';
import { givenUp, stillAtWork } from '../quit.ts';
import { withUnfinished } from './unfinished.ts';

export const DATABASE_ENTRY = 'harbrook.db';

const compress = promisify(deflateRaw);
const PART = 2 ** 20;
/** So far back may compressed text refer to what came before it. */
const REACH = 2 ** 15;
const AT_ONCE = 8;
/** From here on an archive needs longer numbers than those below. */
const LARGE = 2 ** 32 - 1;

/** What an archive's last record begins with, and how long it is without the remark that ends it. */
const END = { mark: 0x06054b50, length: 22 };
const LONGEST_REMARK = 4096;

/** Numbers as they stand in an archive, each with the count of its bytes. */
function numbers(...given: [value: number, bytes: 2 | 4][]): Buffer {
  const written = Buffer.alloc(given.reduce((sum, [, bytes]) => sum + bytes, 0));
  let at = 0;
  for (const [value, bytes] of given) at = written.writeUIntLE(value, at, bytes);
  return written;
}

function timeAndDate(at: Date): [number, 2][] {
  const year = Math.max(1980, at.getFullYear());
  return [
    [(at.getHours() << 11) | (at.getMinutes() << 5) | (at.getSeconds() >> 1), 2],
    [((year - 1980) << 9) | ((at.getMonth() + 1) << 5) | at.getDate(), 2],
  ];
}

/**
 * Packs a database into an archive of its own that ends with a remark. Several processors compress a part each: even a large
 * company is done before its user switches the computer off.
 */
export async function packDatabase(database: string, archive: string, remark: string): Promise<void> {
  const { size, mtime } = await stat(database);
  if (size >= LARGE) return writeZip(archive, zip => zip.addFile(database, DATABASE_ENTRY));
  const name = Buffer.from(DATABASE_ENTRY);
  const start = 30 + name.length;

  await withUnfinished(`${archive}.tmp`, async unfinished => {
    const file = await open(unfinished, 'w');
    try {
      const { sum, packed } = await writeCompressed(database, size, (part, at) => file.write(part, 0, part.length, start + at));
      const about = numbers(
        ...([[20, 2], [0, 2], [8, 2], ...timeAndDate(mtime), [sum, 4], [packed, 4], [size, 4], [name.length, 2], [0, 2]] as [number, 2][]),
      );
      const list = Buffer.concat([numbers([0x02014b50, 4], [20, 2]), about, numbers([0, 4], [0, 2], [0, 4], [0, 4]), name]);
      const text = Buffer.from(remark);
      const end = numbers([END.mark, 4], [0, 4], [1, 2], [1, 2], [list.length, 4], [start + packed, 4], [text.length, 2]);
      await file.write(Buffer.concat([numbers([0x04034b50, 4]), about, name]), 0, start, 0);
      await file.write(Buffer.concat([list, end, text]), 0, undefined, start + packed);
      await file.sync();
    } finally {
      await file.close();
    }
    await rename(unfinished, archive);
  });
}

/** Answers the checksum of the original and the size of what was written. */
async function writeCompressed(path: string, size: number, write: (part: Buffer, at: number) => Promise<unknown>) {
  let [sum, read, packed] = [0, 0, 0];
  let before: Buffer | undefined;
  const parts: Promise<Buffer>[] = [];
  const writeNext = async () => {
    const part = (await parts.shift())!;
    await write(part, packed);
    packed += part.length;
    stillAtWork();
  };
  for await (const part of createReadStream(path, { highWaterMark: PART, signal: givenUp }) as AsyncIterable<Buffer>) {
    sum = crc32(part, sum);
    read += part.length;
    // The parts follow each other as one text: each knows the end of the one before it.
    const finishFlush = read < size ? constants.Z_SYNC_FLUSH : constants.Z_FINISH;
    parts.push(compress(part, { finishFlush, dictionary: before?.subarray(-REACH) }));
    before = part;
    if (parts.length === AT_ONCE) await writeNext();
  }
  while (parts.length > 0) await writeNext();
  return { sum, packed };
}

/** The remark at the end of an archive. */
export async function remarkIn(archive: string): Promise<string> {
  const file = await open(archive);
  try {
    const { size } = await file.stat();
    const tail = Buffer.alloc(Math.min(size, END.length + LONGEST_REMARK));
    await file.read(tail, 0, tail.length, size - tail.length);
    const end = tail.lastIndexOf(numbers([END.mark, 4]));
    return end < 0 ? '' : tail.toString('utf8', end + END.length);
  } finally {
    await file.close();
  }
}
