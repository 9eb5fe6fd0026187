import { appendFileSync, mkdirSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { format } from 'node:util';
import type { Desktop } from '../platform/desktop.ts';
import { fileStamp } from './file-stamp.ts';

const MAX_LOG_BYTES = 5_242_880;
const ARCHIVES = 4;
const LEVELS = ['debug', 'info', 'warn', 'error'] as const;
type Level = (typeof LEVELS)[number];

/** Copies all console output to `main.log` in this folder. In production the console itself shows only warnings and errors. */
export function startFileLog(folder: string): void {
  const file = join(folder, 'main.log');
  let size = 0;
  try {
    mkdirSync(folder, { recursive: true });
    size = statSync(file, { throwIfNoEntry: false })?.size ?? 0;
    appendFileSync(file, '');
  } catch {
    return;
  }

  const write = (level: Level, text: string) => {
    const line = `[${new Date().toISOString()}] [${level}] ${text}\n`;
    try {
      if (size > MAX_LOG_BYTES) {
        archive(folder, file);
        size = 0;
      }
      appendFileSync(file, line);
      size += Buffer.byteLength(line);
    } catch {
      // A full disk must not stop the program.
    }
  };

  const lowest = LEVELS.indexOf(process.env.NODE_ENV === 'production' ? 'warn' : 'debug');
  const intercept = (method: 'log' | Level, level: Level) => {
    const print = console[method].bind(console);
    console[method] = (...args: unknown[]) => {
      if (level !== 'debug') write(level, format(...args));
      if (LEVELS.indexOf(level) >= lowest) print(...args);
    };
  };
  intercept('log', 'info');
  for (const level of LEVELS) intercept(level, level);
}

function archive(folder: string, file: string): void {
  try {
    renameSync(file, join(folder, `main-${fileStamp()}.log`));
    const archives = readdirSync(folder).filter(name => name.startsWith('main-') && name.endsWith('.log'));
    for (const name of archives.sort().reverse().slice(ARCHIVES)) rmSync(join(folder, name), { force: true });
  } catch {
    // If rotation fails, keep writing to the current file.
  }
}

export async function openLogFolder(desktop: Desktop): Promise<string> {
  const folder = join(desktop.folders.userData, 'logs');
  await mkdir(folder, { recursive: true }).catch(() => {});
  void desktop.openPath(folder).catch(() => {});
  return folder;
}
