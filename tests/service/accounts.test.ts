import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { LocalSession } from '../../src/contract/accounts.ts';
import { row, rows, run, value } from '../../src/service/database.ts';
import { setSetting } from '../../src/service/settings.ts';
import { startService, type TestService } from '../support/service.ts';

const BOSS = { username: '', display_name: ' Ann Lee ', email: 'ann.lee+hq@site.example', password: 'correct horse' };

let service: TestService;
let auth: TestService['api']['localAuth'];
beforeEach(async () => {
  service = await startService({ signedIn: false });
  auth = service.api.localAuth;
});
afterEach(() => {
  vi.useRealTimers();
  service.close();
});

async function signedIn(answer: Promise<{ ok: boolean }>): Promise<LocalSession> {
  const given = await answer;
  expect(given).toMatchObject({ ok: true, session: { token: expect.stringMatching(/^[\w-]{43}$/) } });
  return (given as unknown as { session: LocalSession }).session;
}
const roleId = (name: string) => value<number>('select id from roles where name = ?', name)!;

/** The first administrator, and an account of another role that has signed in elsewhere. */
async function company(role = 'estimator') {
  const boss = await signedIn(auth.setupAdmin(BOSS));
  const added = await auth.createUser({ token: boss.token, username: 'Max', display_name: 'Max Roy', role_id: roleId(role) });
  if (!added.ok) throw new Error(added.error);
  return { boss, token: boss.token, max: added.user_id, temporary: added.temp_password! };
}

describe('the first administrator', () => {
  it('is created once, with a name made from the address, and signed in', async () => {
    expect(await auth.status()).toEqual({ mode: 'local-multi', needsSetup: true, session: null });
    const [first, second] = await Promise.all([auth.setupAdmin(BOSS), auth.setupAdmin({ ...BOSS, username: 'eve' })]);
    expect([first.ok, second]).toEqual([true, { ok: false, error: 'SETUP_ALREADY_COMPLETE' }]);
    const { session } = first as { ok: true; session: LocalSession };
    expect(session.user).toMatchObject({ username: 'ann.leehq', display_name: 'Ann Lee', role: { name: 'admin', permissions: ['*'] } });
    expect(await service.api.getProjects()).toMatchObject({ success: true });
    expect(JSON.stringify(rows('select * from users'))).not.toContain(BOSS.password);
  });
});
