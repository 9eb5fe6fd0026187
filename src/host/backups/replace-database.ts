import { copyFileSync, existsSync, linkSync, renameSync, rmSync } from 'node:fs';
import { fileReason } from '../../service/core/errors.ts';
import { type DataRoot, databaseFile } from '../storage/storage-mode.ts';
import { candidatePath } from './candidate.ts';
import { copyDatabase, copyToNewFile } from './copy-database.ts';
import { isDamage } from './damage.ts';
import { SIDECAR_SUFFIXES } from './unfinished.ts';

/**
 * Puts the candidate in the place of the company's database, which no connection of ours may have open, and keeps that one
 * under another name. All of it or nothing: there is a company at every moment, whatever interrupts.
 * Answers whether there was one to keep.
 */
export async function replaceDatabase(root: DataRoot, aside: string): Promise<boolean> {
  const live = databaseFile(root);
  const isThere = existsSync(live);
  const { keep, install } = root.isShared ? content : file;
  if (isThere) await explained('Could not back up current database before restore', () => keep(live, aside));
  await explained('Could not install restored database', () => install(candidatePath(), live, aside));
  return isThere;
}

/** Undoes a replacement that turned out to be of no use. */
export async function putBack(root: DataRoot, aside: string): Promise<void> {
  const live = databaseFile(root);
  if (root.isShared) return copyDatabase(aside, live);
  for (const ending of SIDECAR_SUFFIXES) rmSync(live + ending, { force: true });
  renameSync(aside, live);
  moveSidecarFiles(aside, live);
}

async function explained(description: string, work: () => unknown): Promise<void> {
  try {
    await work();
  } catch (error) {
    throw new Error(`${description}: ${fileReason(error)}`);
  }
}

/** What the database file does not hold yet lies in these beside it: a stranger's would be written into the new one. */
function moveSidecarFiles(from: string, to: string): void {
  for (const ending of SIDECAR_SUFFIXES) {
    if (existsSync(from + ending)) renameSync(from + ending, to + ending);
  }
}

/** The new file takes the place of the old one in a single step. */
const file = {
  keep(live: string, aside: string): void {
    try {
      try {
        linkSync(live, aside);
      } catch {
        // Not every disk knows a second name for one file.
        copyFileSync(live, aside);
      }
      moveSidecarFiles(live, aside);
    } catch (error) {
      file.giveUp(live, aside);
      throw error;
    }
  },
  install(candidate: string, live: string, aside: string): void {
    try {
      renameSync(candidate, live);
    } catch (error) {
      file.giveUp(live, aside);
      throw error;
    }
  },
  giveUp(live: string, aside: string): void {
    moveSidecarFiles(aside, live);
    rmSync(aside, { force: true });
  },
};

/** Other computers hold a shared file open: its content changes, never the file. They see the old content or the new. */
const content = {
  async keep(live: string, aside: string): Promise<void> {
    await copyToNewFile(live, aside).catch(error => {
      if (!isDamage(error)) throw error;
      copyFileSync(live, aside);
    });
  },
  async install(candidate: string, live: string, aside: string): Promise<void> {
    await copyDatabase(candidate, live).catch(error => {
      if (!isDamage(error)) {
        // Nothing has changed, and the disk may be full.
        rmSync(aside, { force: true });
        throw error;
      }
      // Nobody can be working with such a file.
      copyFileSync(candidate, live);
    });
  },
};
