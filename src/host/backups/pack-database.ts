import { createReadStream, createWriteStream } from 'node:fs';
import { open, rename, stat } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import { promisify } from 'node:util';
import { constants, crc32, deflateRaw } from 'node:zlib';
import { writeZip } from '../../service/files/zip.ts';
import { givenUp, resetQuitWatchdog } from '../quit.ts';
import { withUnfinished } from './unfinished.ts';

export const DATABASE_ENTRY = 'harbrook.db';

const compress = promisify(deflateRaw);
const PART = 2 ** 20;
const AT_ONCE = 8;
/** So far back may compressed text refer to what came before it. */
const DEFLATE_WINDOW = 2 ** 15;
/** From here on an archive needs longer numbers than those below. */
const ZIP32_LIMIT = 2 ** 32 - 1;

/** An archive ends with a record of this length and the remark. */
const END = 0x06054b50;
const END_LENGTH = 22;
const LONGEST_REMARK = 4096;

/**
 * Packs a database into an archive of its own that ends with a remark. Several processors compress a part each: even a large
 * company is done before its user switches the computer off.
 */
export async function packDatabase(database: string, archive: string, remark: string): Promise<void> {
  const { size } = await stat(database);
  if (size >= ZIP32_LIMIT) return writeZip(archive, zip => zip.addFile(database, DATABASE_ENTRY));
  await withUnfinished(`${archive}.tmp`, async unfinished => {
    await pipeline(packed(database, size, remark), createWriteStream(unfinished, { flush: true }), { signal: givenUp });
    await rename(unfinished, archive);
  });
}

async function* packed(database: string, size: number, remark: string): AsyncGenerator<Buffer> {
  const name = Buffer.from(DATABASE_ENTRY);
  // Compressed, and with the sums after the text, when they are known.
  const kind = encodeNumbers([20, 2], [8, 2], [8, 2], ...timeAndDate(new Date()));
  const head = Buffer.concat([encodeNumbers([0x04034b50, 4]), kind, encodeNumbers([0, 4], [0, 4], [0, 4], [name.length, 2], [0, 2]), name]);
  yield head;

  let [checksum, read, written] = [0, 0, 0];
  let before: Buffer | undefined;
  const parts: Promise<Buffer>[] = [];
  const next = async () => {
    const part = (await parts.shift())!;
    written += part.length;
    resetQuitWatchdog();
    return part;
  };
  for await (const part of createReadStream(database, { highWaterMark: PART }) as AsyncIterable<Buffer>) {
    checksum = crc32(part, checksum);
    read += part.length;
    // The parts follow each other as one text: each knows the end of the one before it.
    const finishFlush = read < size ? constants.Z_SYNC_FLUSH : constants.Z_FINISH;
    parts.push(compress(part, { finishFlush, dictionary: before?.subarray(-DEFLATE_WINDOW) }));
    before = part;
    if (parts.length === AT_ONCE) yield await next();
  }
  while (parts.length > 0) yield await next();

  const sums = encodeNumbers([checksum, 4], [written, 4], [size, 4]);
  yield Buffer.concat([encodeNumbers([0x08074b50, 4]), sums]);
  const list = Buffer.concat([
    ...[encodeNumbers([0x02014b50, 4], [20, 2]), kind, sums],
    ...[encodeNumbers([name.length, 2], [0, 4], [0, 4], [0, 4], [0, 4]), name],
  ]);
  const listAt = head.length + written + 4 + sums.length;
  const text = Buffer.from(remark);
  yield Buffer.concat([list, encodeNumbers([END, 4], [0, 4], [1, 2], [1, 2], [list.length, 4], [listAt, 4], [text.length, 2]), text]);
}

/** Numbers as they stand in an archive, each with the count of its bytes. */
function encodeNumbers(...fields: [value: number, bytes: 2 | 4][]): Buffer {
  const written = Buffer.alloc(fields.reduce((sum, [, bytes]) => sum + bytes, 0));
  let offset = 0;
  for (const [value, bytes] of fields) offset = written.writeUIntLE(value, offset, bytes);
  return written;
}

function timeAndDate(date: Date): [number, 2][] {
  const year = Math.max(1980, date.getFullYear());
  return [
    [(date.getHours() << 11) | (date.getMinutes() << 5) | (date.getSeconds() >> 1), 2],
    [((year - 1980) << 9) | ((date.getMonth() + 1) << 5) | date.getDate(), 2],
  ];
}

/** The remark at the end of an archive. */
export async function zipCommentOf(archive: string): Promise<string> {
  const file = await open(archive);
  try {
    const { size } = await file.stat();
    const tail = Buffer.alloc(Math.min(size, END_LENGTH + LONGEST_REMARK));
    await file.read(tail, 0, tail.length, size - tail.length);
    const end = tail.lastIndexOf(encodeNumbers([END, 4]));
    return end < 0 ? '' : tail.toString('utf8', end + END_LENGTH);
  } finally {
    await file.close();
  }
}
