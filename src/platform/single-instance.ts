import { createHash } from 'node:crypto';
import { rmSync } from 'node:fs';
import { createConnection, createServer } from 'node:net';
import { join } from 'node:path';
import Database from 'better-sqlite3';

/** A name at which the running program listens for further starts. */
function meetingPoint(userData: string): string {
  if (process.platform !== 'win32') return join(userData, 'instance.sock');
  return `\\\\.\\pipe\\tessaline-${createHash('sha256').update(userData).digest('hex').slice(0, 24)}`;
}

/**
 * True when this is the only running program with this data; from then on, `onSecondStart` gets the arguments of further
 * starts. False when another one runs: it has been handed the arguments.
 */
export async function takeInstance(userData: string, given: string[], onSecondStart: (given: unknown) => void): Promise<boolean> {
  // The system itself drops the lock of a program that has died, however it died.
  const lock = new Database(join(userData, 'instance.lock'), { timeout: 0 });
  const point = meetingPoint(userData);
  try {
    lock.exec('begin exclusive');
  } catch {
    lock.close();
    await new Promise<void>(resolve => {
      const line = createConnection(point, () => line.end(JSON.stringify(given)));
      line.on('close', () => resolve()).on('error', () => resolve());
    });
    return false;
  }
  holding = lock;
  if (process.platform !== 'win32') rmSync(point, { force: true });
  const server = createServer(line => {
    let text = '';
    line.setEncoding('utf8');
    line.on('data', data => {
      text += data;
      if (text.length > 100_000) line.destroy();
    });
    line.on('error', () => {});
    line.on('end', () => {
      try {
        onSecondStart(JSON.parse(text));
      } catch (error) {
        console.warn('[instance]', error);
      }
    });
  });
  await new Promise<void>(resolve => {
    server.on('error', error => {
      console.warn('[instance] further starts cannot be heard:', error.message);
      resolve();
    });
    server.listen(point, resolve);
  });
  server.unref();
  return true;
}

/** Kept for as long as the program runs. */
let holding: Database.Database | undefined;

/** Lets the next start take over at once. */
export function releaseInstance(): void {
  holding?.close();
  holding = undefined;
}
