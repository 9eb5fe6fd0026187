import { expect, it, vi } from 'vitest';
import { makeFolder } from './writable.ts';

/** Windows with a stick in drive E:, while drive F: is gone. */
const folders = vi.hoisted(() => new Set(['E:\\']));

vi.mock('node:path', async original => (await original<typeof import('node:path')>()).win32);
vi.mock('node:fs', async original => ({
  ...(await original<typeof import('node:fs')>()),
  statSync: (path: string) => (folders.has(path) ? { isDirectory: () => true } : undefined),
  mkdirSync(path: string, { recursive }: { recursive: boolean }) {
    if (path === 'E:\\') throw new Error('EPERM');
    if (path.startsWith('F:')) throw new Error(recursive ? 'This call never returns' : 'ENOENT');
    folders.add(path);
  },
}));

it('takes a whole drive as it is, and does not wait for one that is gone', () => {
  makeFolder('E:\\');
  makeFolder('E:\\Office\\Backups');
  expect([...folders]).toEqual(['E:\\', 'E:\\Office', 'E:\\Office\\Backups']);
  for (const gone of ['F:\\', 'F:\\Backups']) expect(() => makeFolder(gone)).toThrow('ENOENT');
});
