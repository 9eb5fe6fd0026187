import { type ChildProcess, fork } from 'node:child_process';
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'rolldown';

type Call = [method: string, ...given: unknown[]];

export interface SecondComputer {
  /** Opens the company there. */
  start(): Promise<void>;
  /** Makes these calls in sequence, starting at `startAt` (epoch milliseconds). */
  call(calls: Call[], startAt?: number): Promise<unknown[]>;
  close(): void;
}

/** The service in a process and a user-data folder of its own, as on another computer. */
export async function secondComputer(userData: string): Promise<SecondComputer> {
  const folder = join('out', `second-computer-${process.pid}`);
  await build({
    platform: 'node',
    external: /^(?!\.|\/|[A-Za-z]:\\|\0)/,
    logLevel: 'warn',
    input: 'tests/support/second-computer-process.ts',
    output: { dir: folder, format: 'esm', entryFileNames: 'process.mjs' },
  });
  const child = fork(join(folder, 'process.mjs'), [userData], { stdio: ['ignore', 'ignore', 'inherit', 'ipc'] });
  await answerOf(child);
  const ask = (request: unknown) => {
    const answer = answerOf(child);
    child.send(request as object);
    return answer;
  };
  return {
    start: async () => void (await ask({ start: true })),
    call: (calls, startAt = 0) => ask({ calls, at: startAt }) as Promise<unknown[]>,
    close() {
      child.kill('SIGKILL');
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

function answerOf(child: ChildProcess): Promise<unknown> {
  return new Promise((resolve, reject) => {
    const ended = () => reject(new Error('The second computer has ended'));
    child.once('exit', ended);
    child.once('message', (message: { answer?: unknown; error?: string }) => {
      child.off('exit', ended);
      if (message.error) reject(new Error(message.error));
      else resolve(message.answer);
    });
  });
}
