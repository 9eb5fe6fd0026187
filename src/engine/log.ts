import { appendFileSync, renameSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { desktop } from '../service/core/desktop.ts';

const LARGEST_LOG = 2 * 1024 * 1024;

function rotateIfNeeded(path: string): void {
  if ((statSync(path, { throwIfNoEntry: false })?.size ?? 0) > LARGEST_LOG) renameSync(path, `${path}.1`);
}

/** A logger on a given file, for child processes, which know no user-data folder. */
export function logTo(path: string) {
  const writer = (level: 'info' | 'error') => (scope: string, message: string, data?: unknown) => {
    const details = data instanceof Error ? { message: data.message, stack: data.stack } : data;
    const parts = [new Date().toISOString(), level, scope, message, ...(details === undefined ? [] : [JSON.stringify(details)])];
    try {
      rotateIfNeeded(path);
      appendFileSync(path, `${parts.join(' ')}\n`);
    } catch {
      // A full disk must not turn one failure into two.
    }
  };
  return { path, info: writer('info'), error: writer('error') };
}

export const tileLog = () => logTo(join(desktop().folders.userData, 'hbk-tiles.log'));
