import { createHash } from 'node:crypto';
import { rmSync } from 'node:fs';
import { createConnection, createServer } from 'node:net';
import { join } from 'node:path';
import Database from 'better-sqlite3';

/** The local socket on which the running instance listens for further launches. */
function socketPath(userData: string): string {
  if (process.platform !== 'win32') return join(userData, 'instance.sock');
  return `\\\\.\\pipe\\tessaline-${createHash('sha256').update(userData).digest('hex').slice(0, 24)}`;
}

/**
 * Returns true if this is the only instance for this user-data folder; `onSecondStart` then receives the arguments of later
 * launches. Otherwise forwards the arguments to the running instance and returns false.
 */
export async function acquireInstanceLock(userData: string, args: string[], onSecondStart: (args: unknown) => void): Promise<boolean> {
  // The operating system releases the file lock even if the process crashes.
  const lock = new Database(join(userData, 'instance.lock'), { timeout: 0 });
  const address = socketPath(userData);
  try {
    lock.exec('begin exclusive');
  } catch {
    lock.close();
    await new Promise<void>(resolve => {
      const connection = createConnection(address, () => connection.end(JSON.stringify(args)));
      connection.on('close', () => resolve()).on('error', () => resolve());
    });
    return false;
  }
  heldLock = lock;
  if (process.platform !== 'win32') rmSync(address, { force: true });
  const server = createServer(connection => {
    let text = '';
    connection.setEncoding('utf8');
    connection.on('data', data => {
      text += data;
      if (text.length > 100_000) connection.destroy();
    });
    connection.on('error', () => {});
    connection.on('end', () => {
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
    server.listen(address, resolve);
  });
  server.unref();
  return true;
}

/** Kept for as long as the program runs. */
let heldLock: Database.Database | undefined;

/** Lets the next start take over at once. */
export function releaseInstance(): void {
  heldLock?.close();
  heldLock = undefined;
}
