import { spawn } from 'node:child_process';
import { releaseInstance } from '../platform/single-instance.ts';
import type { OwnDesktop } from '../platform/start.ts';
import { closeDatabase, isDatabaseOpen } from '../service/core/database.ts';

/** Work that must be done before the program ends, in order: the last backup, then the installation of an update. */
const lastSteps: (() => unknown)[] = [];
const WATCHDOG_MS = 15_000;
const CLEANUP_MS = 2000;
let ending: Promise<void> | undefined;

export const beforeQuit = (step: () => unknown): void => void lastSteps.push(step);
export const isQuitting = () => ending !== undefined;

const stop = new AbortController();
/** Signals the shutdown steps to clean up and stop. */
export const shutdownAborted = stop.signal;

let watchdog: NodeJS.Timeout | undefined;
/** Slow shutdown steps call this to extend the timeout, unless a relaunch is waiting. */
export function resetQuitWatchdog(): void {
  if (!nextStart) watchdog?.refresh();
}

let nextStart: string[] | undefined;

/** Relaunches after quitting, with the arguments of this launch or of a later one. */
export function relaunchAfterQuit(args = process.argv.slice(2)): void {
  nextStart = args;
}

let isReplaced = false;
/** Cancels the relaunch, because the running installer starts the new version itself. */
export const leaveStartToInstaller = (): void => {
  isReplaced = true;
};

async function takeLastSteps(): Promise<void> {
  if (!isDatabaseOpen()) return;
  for (const step of lastSteps) {
    try {
      await step();
    } catch (error) {
      console.warn('[quit]', error);
    }
  }
}

/** Quits the program; safe to call repeatedly. Steps that hang are abandoned after a timeout. */
export function quit(desktop: OwnDesktop | undefined, exitCode = 0): Promise<void> {
  ending ??= (async () => {
    watchdog = setTimeout(() => stop.abort(), WATCHDOG_MS);
    const tidied = new Promise(resolve => shutdownAborted.addEventListener('abort', () => setTimeout(resolve, CLEANUP_MS)));
    await Promise.race([takeLastSteps(), tidied]);
    try {
      closeDatabase();
    } catch {
      // Already closed.
    }
    await desktop?.close();
    releaseInstance();
    if (nextStart && !isReplaced) spawn(process.execPath, [process.argv[1]!, ...nextStart], { detached: true, stdio: 'ignore' }).unref();
    process.exit(exitCode);
  })();
  return ending;
}
