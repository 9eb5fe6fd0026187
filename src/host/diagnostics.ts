import { readFileSync, statSync, truncateSync } from 'node:fs';
import { join } from 'node:path';
import type { Diagnostics, WindowError } from '../contract/windows.ts';
import { value } from '../service/core/database.ts';
import { desktop } from '../service/core/desktop.ts';
import { errorLogPath, errorText, logErrorLocally, reportFailure } from '../service/core/errors.ts';
import { APP_IDENTITY } from './identity.ts';

const COUNTED = {
  projects: 'projects',
  estimates: 'estimates',
  estimateAssemblies: 'estimate_assemblies',
  estimateComponents: 'estimate_components',
  tradeTemplates: 'trade_templates',
  vendors: 'vendors',
  costEntries: 'cost_entries',
};
const TAIL_LINES = 100;
const TAIL_BYTES = 8192;

/** The database of this computer, also while the company's lies in a shared folder. */
export const databasePath = () => join(desktop().folders.userData, 'harbrook.db');

export function version(): string {
  return JSON.parse(readFileSync(join(desktop().folders.resources, 'package.json'), 'utf8')).version;
}

function attempt<T>(read: () => T): T | null {
  try {
    return read();
  } catch {
    return null;
  }
}

function logTail(): string {
  try {
    return readFileSync(errorLogPath()!, 'utf8').split(/\r?\n/).slice(-TAIL_LINES).join('\n');
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ENOENT' ? '' : `(failed to read error.log: ${errorText(error)})`;
  }
}

/** What support wants to know, as the diagnostics view shows and copies it. */
export async function diagnostics(): Promise<Diagnostics> {
  const browser = await desktop().engine();
  return {
    version: version(),
    platformVersion: `${APP_IDENTITY.PRODUCT_NAME} desktop ${version()}`,
    runtimeVersion: process.versions.node,
    engineVersion: browser,
    platform: process.platform,
    arch: process.arch,
    userDataPath: desktop().folders.userData,
    dbPath: databasePath(),
    dbSizeBytes: attempt(() => statSync(databasePath()).size),
    counts: Object.fromEntries(
      Object.entries(COUNTED).map(([name, table]) => [name, attempt(() => value<number>(`select count(*) from ${table}`)!)]),
    ),
    logTail: logTail(),
    logPath: errorLogPath() ?? '',
    capturedAt: new Date().toISOString(),
  };
}

export function errorLogEnd(): string {
  const bytes = attempt(() => readFileSync(errorLogPath()!));
  return bytes ? bytes.subarray(-TAIL_BYTES).toString('utf8') : '';
}

export function clearErrorLog(): { ok: true } {
  const path = errorLogPath();
  if (path && statSync(path, { throwIfNoEntry: false })) truncateSync(path);
  return { ok: true };
}

/** Logs an error reported by a window. Accepts any input and never throws. */
export function logWindowError(report: WindowError | undefined): { ok: true } {
  try {
    const text = (of: unknown, most: number) => (typeof of === 'string' ? of.slice(0, most) : '');
    const error = new Error(text(report?.message, 2000) || 'renderer error');
    const stack = text(report?.stack, 8000);
    if (stack) error.stack = stack;
    reportFailure(Object.assign(error, { url: text(report?.url, 1000) || undefined }));
    logErrorLocally('renderer', error);
  } catch {
    // Logging must not cause a second error.
  }
  return { ok: true };
}
