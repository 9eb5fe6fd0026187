// How long a call of one row waits while a database of 200 MB is backed up.
import { randomBytes } from 'node:crypto';
import { statSync } from 'node:fs';
import { database, inTransaction, statement } from '../../src/service/core/database.ts';
import { insertRow } from '../../src/service/core/writer.ts';
import { startService } from '../../tests/support/service.ts';

const MEGABYTES = 200;
const LIMIT = 50;
/** Other programs on the machine only add to a wait: the best run counts. */
const RUNS = 3;

const service = await startService();
inTransaction(() => {
  const insert = statement('insert into rfis (project_id, subject, question) values (1, ?, ?)');
  const text = 'Which of the two details holds for the parapet, and who brings the flashing? '.repeat(6);
  for (let count = 0; count < MEGABYTES * 740; count++) insert.run(`Question ${count}`, text + randomBytes(370).toString('base64url'));
});
database().pragma('wal_checkpoint(TRUNCATE)');
const size = Math.round(statSync(database().name).size / 2 ** 20);

const { id: project_id } = insertRow('projects', { name: 'Bench' });
const kinds = { read: () => service.api.getPermits(2), write: () => service.api.savePermit({ project_id, type: 'Building' }) };
type Kind = keyof typeof kinds;

/** The longest wait of each kind during one backup. */
async function longestWaits(): Promise<Record<Kind, number>> {
  const longest = { read: 0, write: 0 };
  let isRunning = true;
  const backup = service.api.backupNow().finally(() => {
    isRunning = false;
  });
  for (let turn = 0; isRunning; turn++) {
    const kind: Kind = turn % 4 ? 'read' : 'write';
    const asked = performance.now();
    // Like a call from a window, which waits for its turn first.
    await new Promise(resolve => setImmediate(resolve));
    const answer = await kinds[kind]();
    if (!answer.success) throw new Error(answer.error);
    longest[kind] = Math.max(longest[kind], performance.now() - asked);
    await new Promise(resolve => setTimeout(resolve, 1));
  }
  const { ok, reason } = await backup;
  if (!ok) throw new Error(reason);
  return longest;
}

const runs: Record<Kind, number>[] = [];
for (let run = 0; run < RUNS; run++) runs.push(await longestWaits());
for (const kind of ['read', 'write'] as const) {
  const longest = runs.map(run => run[kind]);
  const all = longest.map(time => time.toFixed(1)).join(', ');
  console.log(`Longest wait of a one-row ${kind} during a backup of ${size} MB: ${all} ms (the best at most ${LIMIT} ms)`);
  if (Math.min(...longest) > LIMIT) process.exitCode = 1;
}
service.close();
