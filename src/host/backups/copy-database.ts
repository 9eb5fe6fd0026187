import { Worker } from 'node:worker_threads';

/**
 * Copies a database whole while it is in use, also into another one that is in use, whose users see the old content or the
 * new. In a thread of its own: the last write of a large copy takes long.
 */
export const copyDatabase = (from: string, to: string): Promise<void> => inThread({ from, to });

/** Writes what the log of a database holds into its file, while others go on writing. */
export const clearLog = (of: string): Promise<void> => inThread({ from: of });

function inThread(paths: { from: string; to?: string }): Promise<void> {
  return new Promise((resolve, reject) => {
    const thread = new Worker(`(${work})()`, { eval: true, workerData: { ...paths, program: import.meta.url } });
    thread.on('message', warning => console.warn(`[backup] ${warning}`));
    thread.on('error', reject);
    thread.on('exit', code => (code === 0 ? resolve() : reject(new Error('The copying of the database was broken off'))));
  });
}

/** Goes to the thread as text: nothing outside its braces exists for it there. */
async function work(): Promise<void> {
  const { parentPort, workerData } = process.getBuiltinModule('node:worker_threads');
  const { from, to, program } = workerData as { from: string; to?: string; program: string };
  const load = process.getBuiltinModule('node:module').createRequire(program);
  const Database = load('better-sqlite3') as typeof import('better-sqlite3');

  const patience = 15_000;
  const everything = 0x7fffffff;
  try {
    const source = new Database(from, { fileMustExist: true, timeout: patience });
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
      return pages;
    };
    const started = Date.now();
    // A copy without pages is none: another program had locked one of the two.
    while (to && (await source.backup(to, { progress })).totalPages === 0) {
      if (Date.now() - started > patience) throw new Error('The database is in use by another program or computer');
      await new Promise(resolve => setTimeout(resolve, 50));
    }
    source.close();
  } catch (error) {
    // The driver's own kind of error would lose its text on the way out.
    const { message, code } = error as NodeJS.ErrnoException;
    throw Object.assign(new Error(message), { code });
  }
}
