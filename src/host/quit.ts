import type { OwnDesktop } from '../platform/start.ts';
import { releaseInstance } from '../platform/single-instance.ts';
import { closeDatabase, isDatabaseOpen } from '../service/database.ts';

/** Work that must be done before the program ends, in order: the last backup, then the installation of an update. */
const lastSteps: (() => unknown)[] = [];
const LONGEST = 15_000;
let ending: Promise<void> | undefined;

export const beforeQuit = (step: () => unknown): void => void lastSteps.push(step);
export const isQuitting = () => ending !== undefined;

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
    process.exit(exitCode);
  })();
  return ending;
}
