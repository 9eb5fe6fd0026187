import { beforeEach, expect, it, vi } from 'vitest';
import type { Choosing, DesktopWindow, Folders } from './desktop.ts';
import { createDialogs, type FolderView } from './dialogs.ts';

/** A computer with Windows: what is on its drives, and those whose server is away. */
const computer = vi.hoisted(() => ({ folders: [] as string[], away: [] as string[], waiting: 0 }));

vi.mock('node:path', async original => (await original<typeof import('node:path')>()).win32);
vi.mock('node:fs/promises', () => ({
  async stat(path: string) {
    if (computer.away.includes(path)) {
      computer.waiting += 1;
      await new Promise(() => {});
    }
    if (!computer.folders.includes(path)) throw Object.assign(new Error('no such file or directory'), { code: 'ENOENT' });
    return { isDirectory: () => true };
  },
  readdir: async () => [],
}));

const HOME = 'C:\\Users\\Zoë';

beforeEach(() => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
  Object.assign(computer, { folders: ['C:\\', 'E:\\', HOME, `${HOME}\\Documents`], away: [], waiting: 0 });
});

function dialogs() {
  const folders = { home: HOME, documents: `${HOME}\\Documents`, desktop: 'none', downloads: 'none' } as Folders;
  const created = createDialogs({
    folders,
    notify: () => {},
    openPlain: async () => ({ id: 'plain', close: async () => {} }) as DesktopWindow,
  });
  let id = 0;
  const call = async (method: string, ...args: unknown[]) => JSON.parse(await created.call('plain', method, [id, ...args]));
  return {
    call,
    open(choosing: Choosing = {}): Promise<FolderView> {
      id += 1;
      void created.choose({ kind: 'save', ...choosing });
      return call('desktop:folder', null);
    },
  };
}

it('starts in the home folder when the drive of the last file is gone', async () => {
  const { open, call } = dialogs();
  await open();
  await call('desktop:answer', 'E:\\a.pdf');
  expect(await open({ startPath: 'b.pdf' })).toMatchObject({ path: 'E:\\', proposed: 'b.pdf' });
  computer.folders = computer.folders.filter(folder => folder !== 'E:\\');
  expect(await open({ startPath: 'b.pdf' })).toMatchObject({ path: HOME, proposed: 'b.pdf' });
});

it('a dialog about the backups does not move the next one there', async () => {
  const { open, call } = dialogs();
  await open({ startPath: 'C:\\' });
  await call('desktop:answer', 'C:\\backup.zip');
  expect(await open()).toMatchObject({ path: `${HOME}\\Documents` });
});

it.each([
  ['Claim: May.pdf', false],
  ['why?.pdf', false],
  ['C:\\b*.pdf', false],
  ['C:\\May.pdf', true],
  ['Zoë & Co. (2).pdf', true],
])('takes the name %s: %s', async (name, isTaken) => {
  const { open, call } = dialogs();
  await open();
  const looked = call('desktop:look', 'C:\\', name);
  if (isTaken) expect(await looked).toMatchObject({ is: 'nothing' });
  else await expect(looked).rejects.toThrow('A file name can have none of these');
});

it('waits for no drive that is away, and asks one at a time', async () => {
  const { open } = dialogs();
  computer.away = ['F:\\', 'S:\\'];
  const names = ({ places }: FolderView) => places.map(({ name }) => name);
  expect(names(await open())).toEqual(['Documents', 'Home', 'C:', 'E:']);
  await open();
  expect(computer.waiting).toBe(1);
});
