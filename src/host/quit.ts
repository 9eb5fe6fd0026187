import { spawn } from 'node:child_process';
import { releaseInstance } from '../platform/single-instance.ts';
import type { OwnDesktop } from '../platform/start.ts';
import { closeDatabase, isDatabaseOpen } from '../service/database.ts';

/** Work that must be done before the program ends, in order: the last backup, then the installation of an update. */
const lastSteps: (() => unknown)[] = [];
const LONGEST = 15_000;
let ending: Promise<void> | undefined;

export const beforeQuit = (step: () => unknown): void => void lastSteps.push(step);
export const isQuitting = () => ending !== undefined;

let nextStart: string[] | undefined;

/** When this program has ended, it starts again, with what this start or a later one was given. */
export function startAfterwards(given = process.argv.slice(2)): void {
  nextStart = given;
}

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

/** Ends the program once, whoever asks and however often. What hangs is given up after a while. */
export function quit(desktop: OwnDesktop | undefined, exitCode = 0): Promise<void> {
  ending ??= (async () => {
    await Promise.race([takeLastSteps(), new Promise(resolve => setTimeout(resolve, LONGEST))]);
    try {
      closeDatabase();
    } catch {
      // Already closed.
    }
    await desktop?.close();
    releaseInstance();
    if (nextStart) spawn(process.execPath, [process.argv[1]!, ...nextStart], { detached: true, stdio: 'ignore' }).unref();
    process.exit(exitCode);
  })();
  return ending;
}
