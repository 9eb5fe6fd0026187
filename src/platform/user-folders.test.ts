import { expect, it } from 'vitest';
import { registryValues } from './user-folders.ts';

it('reads folders with accents from an exported registry key', () => {
  const bytes = [...Buffer.from('%OneDrive%\\Côté\0', 'utf16le')].map(byte => byte.toString(16).padStart(2, '0'));
  const lines = [
    'Windows Registry Editor Version 5.00',
    '',
    '[HKEY_CURRENT_USER\\Software]',
    `"Personal"=hex(2):${bytes.slice(0, 15).join()},\\`,
    `  ${bytes.slice(15).join()}`,
    '"Desktop"="D:\\\\Métré"',
    '"Flags"=dword:00000001',
  ];
  expect(registryValues(lines.join('\r\n'))).toEqual([
    ['Personal', '%OneDrive%\\Côté'],
    ['Desktop', 'D:\\Métré'],
  ]);
});
