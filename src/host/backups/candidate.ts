import { createWriteStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import Database from 'better-sqlite3';
import { prepareSchema } from '../../schema/prepare.ts';
import { desktop } from '../../service/core/desktop.ts';
import { errorText } from '../../service/core/errors.ts';
import { zipEntries } from '../../service/files/zip.ts';
import { SIDECAR_SUFFIXES } from './unfinished.ts';

/** Staging path of a database extracted from a backup, until it has been verified. */
export const candidatePath = (): string => join(desktop().folders.userData, 'harbrook.db.restore-tmp');

export async function removeCandidate(): Promise<void> {
  for (const ending of ['', ...SIDECAR_SUFFIXES]) await rm(candidatePath() + ending, { force: true });
}

/** Extracts the database from a backup and migrates it, without touching the live one. Returns the reason if it cannot be restored. */
export async function faultOfBackup(zip: string, isWanted: (entry: string) => boolean, without: string): Promise<string | undefined> {
  const found = await extract(zip, isWanted, true);
  if (!found) return without;
  const fault = faultOfCandidate();
  if (!fault || !found.hasLog) return fault;
  // The database and its WAL were copied separately and may not match.
  await extract(zip, isWanted, false);
  return faultOfCandidate();
}

/** Older versions stored the write-ahead log (WAL) in the archive as a separate file. */
async function extract(zip: string, isWanted: (entry: string) => boolean, withLog: boolean): Promise<{ hasLog: boolean } | undefined> {
  await removeCandidate();
  let database: string | undefined;
  for await (const { name, open } of zipEntries(zip)) {
    const isLog = withLog && name === `${database}-wal`;
    if (!isLog && (database || !isWanted(name))) continue;
    // Flushed to disk before it replaces anything.
    await pipeline(await open(), createWriteStream(candidatePath() + (isLog ? '-wal' : ''), { flush: true }));
    if (isLog) return { hasLog: true };
    database = name;
  }
  return database === undefined ? undefined : { hasLog: false };
}

function faultOfCandidate(): string | undefined {
  let candidate: Database.Database | undefined;
  try {
    candidate = new Database(candidatePath(), { fileMustExist: true });
    const found = candidate.pragma('integrity_check', { simple: true });
    if (found !== 'ok') return `Backup database failed integrity check (${found ?? 'unknown'})`;
    if (!candidate.prepare(`select 1 from sqlite_master where type = 'table' and name = 'projects'`).get()) {
      return 'Backup does not contain a Harbrook database (missing projects table)';
    }
    return faultOfSchema(candidate);
  } catch (error) {
    return `Cannot read backup database: ${errorText(error)}`;
  } finally {
    candidate?.close();
  }
}

function faultOfSchema(candidate: Database.Database): string | undefined {
  try {
    // A single file without WAL, so that it also works in a shared folder.
    candidate.pragma('journal_mode = DELETE');
    prepareSchema(candidate);
    return undefined;
  } catch (error) {
    console.error('[backup:restore] the backup could not be brought to the present schema:', error);
    return 'Restored database could not be opened; rolled back to pre-restore state';
  }
}
