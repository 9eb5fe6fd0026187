import { statSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { givenUp, resetQuitWatchdog } from '../quit.ts';
import { withUnfinished } from './unfinished.ts';

/**
 * Copies a database whole while it is in use, also into another one that is in use, whose users see the old content or the
 * new. In a thread of its own: the last write of a large copy takes long.
 */
export const copyDatabase = (from: string, to: string): Promise<void> => inThread({ from, to });

/** Likewise into a new file, which is there once it is complete. */
export const copyToNewFile = (from: string, to: string): Promise<void> =>
  withUnfinished(join(dirname(to), `.staging-${basename(to)}`), async copy => {
    await copyDatabase(from, copy);
    await rename(copy, to);
  });

/** Writes what the log of a database holds into its file, while others go on writing. */
export const checkpointWal = (of: string): Promise<void> => inThread({ from: of });

/** Fails with what is wrong with a database. */
export const assertSound = (database: string): Promise<void> => inThread({ from: database, isChecked: true });

/** There is a database with something in it, and nothing wrong with it. */
export const isSound = async (database: string): Promise<boolean> =>
  (statSync(database, { throwIfNoEntry: false })?.size ?? 0) > 0 &&
  assertSound(database).then(
    () => true,
    () => false,
  );

function inThread(task: { from: string; to?: string; isChecked?: boolean }): Promise<void> {
  return new Promise((resolve, reject) => {
    givenUp.throwIfAborted();
    const thread = new Worker(`(${work})()`, { eval: true, workerData: { ...task, program: import.meta.url } });
    thread.on('message', warning => (warning ? console.warn(`[backup] ${warning}`) : resetQuitWatchdog()));
    const end = () => void thread.terminate();
    givenUp.addEventListener('abort', end);
    thread.on('error', reject);
    thread.on('exit', code => {
      givenUp.removeEventListener('abort', end);
      if (code === 0) resolve();
      else reject(new Error('The copying of the database was broken off'));
    });
  });
}

/** Goes to the thread as text: nothing outside its braces exists for it there. */
async function work(): Promise<void> {
  const { parentPort, workerData } = process.getBuiltinModule('node:worker_threads');
  const { from, to, isChecked, program } = workerData as Parameters<typeof inThread>[0] & { program: string };
  const load = process.getBuiltinModule('node:module').createRequire(program);
  const Database = load('better-sqlite3') as typeof import('better-sqlite3');

  const busyTimeout = 15_000;
  const everything = 0x7fffffff;
  try {
    const source = new Database(from, { fileMustExist: true, timeout: busyTimeout });
    if (isChecked) {
      const found = source.pragma('integrity_check(1)', { simple: true });
      source.close();
      if (found !== 'ok') throw Object.assign(new Error(String(found)), { code: 'SQLITE_CORRUPT' });
      return;
    }
    const hasLog = source.pragma('journal_mode', { simple: true }) === 'wal';
    if (hasLog) {
      try {
        // The first does the work beside the writers, the second, which keeps them waiting, is left with little.
        source.pragma('wal_checkpoint(PASSIVE)');
        source.pragma('wal_checkpoint(TRUNCATE)');
      } catch (error) {
        parentPort!.postMessage(`wal_checkpoint: ${(error as Error).message}`);
      }
    }

    // Beside a log, copying in one step disturbs nobody. Without one, writers wait for the end of a step, and what they
    // write lets the copy begin anew: in larger steps, so that it ends even where much is written.
    let pages = hasLog ? everything : 250;
    let left = everything;
    const progress = ({ remainingPages }: { remainingPages: number }) => {
      if (remainingPages >= left) pages = Math.min(everything, pages * 4);
      left = remainingPages;
      parentPort!.postMessage('');
      return pages;
    };
    const started = Date.now();
    // A copy without pages is none: another program had locked one of the two.
    while (to && (await source.backup(to, { progress })).totalPages === 0) {
      if (Date.now() - started > busyTimeout) throw new Error('The database is in use by another program or computer');
      await new Promise(resolve => setTimeout(resolve, 50));
    }
    source.close();
  } catch (error) {
    // The driver's own kind of error would lose its text on the way out.
    const { message, code } = error as NodeJS.ErrnoException;
    throw Object.assign(new Error(message), { code });
  }
}
