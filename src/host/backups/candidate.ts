import { createWriteStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import Database from 'better-sqlite3';
import { prepareSchema } from '../../schema/prepare.ts';
import { desktop } from '../../service/desktop.ts';
import { errorText } from '../../service/errors.ts';
import { zipEntries } from '../../service/files/zip.ts';

/** A database from a backup lies here, apart from the company's, until it has proved sound. */
export const candidatePath = (): string => join(desktop().folders.userData, 'harbrook.db.restore-tmp');

export async function removeCandidate(): Promise<void> {
  for (const ending of ['', '-wal', '-shm', '-journal']) await rm(candidatePath() + ending, { force: true });
}

/** Takes the first entry that is wanted out of a backup. False when there is none. */
export async function extractCandidate(zip: string, isWanted: (entry: string) => boolean): Promise<boolean> {
  await removeCandidate();
  for await (const entry of zipEntries(zip)) {
    if (!isWanted(entry.name)) continue;
    // On the disk before it takes the place of anything.
    await pipeline(await entry.open(), createWriteStream(candidatePath(), { flush: true }));
    return true;
  }
  return false;
}

/**
 * Brings the extracted database to the present schema, while it can still do no harm. Answers why it cannot take the place
 * of the company's.
 */
export function faultOfCandidate(): string | undefined {
  let candidate: Database.Database | undefined;
  try {
    candidate = new Database(candidatePath(), { fileMustExist: true });
    const found = candidate.pragma('integrity_check', { simple: true });
    if (found !== 'ok') return `Backup database failed integrity check (${found ?? 'unknown'})`;
    if (!candidate.prepare(`select 1 from sqlite_master where type = 'table' and name = 'projects'`).get()) {
      return 'Backup does not contain a Harbrook database (missing projects table)';
    }
  } catch (error) {
    candidate?.close();
    return `Cannot read backup database: ${errorText(error)}`;
  }
  try {
    // One file without companions, which may also replace one in a shared folder.
    candidate.pragma('journal_mode = DELETE');
    prepareSchema(candidate);
    return undefined;
  } catch (error) {
    console.error('[backup:restore] the backup could not be brought to the present schema:', error);
    return 'Restored database could not be opened; rolled back to pre-restore state';
  } finally {
    candidate.close();
  }
}
