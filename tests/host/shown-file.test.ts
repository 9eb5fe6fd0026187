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
    [token, '/etc/logo.svg', { refused: expect.stringContaining('outside allowed directories') }],
    [token, join(service.userData, 'gone.pdf'), { refused: 'The file is no longer there.' }],
    [token, '', { refused: 'file path required' }],
  ];
  for (const [session, path, answer] of cases) {
    const address = new URL(`http://localhost/file?${new URLSearchParams({ path })}`);
    expect([path, shownFile(address, session)]).toEqual([path, answer]);
  }
  service.close();
});
