import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { shownFile } from '../../src/host/shown-file.ts';
import { startService } from '../support/service.ts';

test("the user's documents are served to a window only after sign-in", async () => {
  const service = await startService();
  const plan = join(service.userData, 'Plan & section.pdf');
  writeFileSync(plan, '');
  const { token } = service.window.connection;
  const cases: [string | undefined, string, object][] = [
    [token, plan, { file: plan }],
    [undefined, plan, { refused: 'Please sign in first' }],
    [token, join(service.userData, 'harbrook.db'), { refused: 'file type not allowed: .db' }],
    [token, '/etc/logo.svg', { refused: 'This file was added on another computer.' }],
    [token, join(service.userData, 'gone.pdf'), { refused: expect.stringContaining('"gone.pdf" is not on this computer') }],
    [token, '', { refused: 'file path required' }],
  ];
  for (const [session, path, answer] of cases) {
    const address = new URL(`http://localhost/file?${new URLSearchParams({ path })}`);
    expect([path, await shownFile(address, { token: session })]).toEqual([path, answer]);
  }
  service.close();
});
