import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { row, run, value } from '../../src/service/core/database.ts';
import { setSetting, setting } from '../../src/service/settings/store.ts';
import { signIn, startService, type TestService } from '../support/service.ts';
import { startWebServer, type WebServer } from '../support/web-server.ts';

const KEY = 'public-key';
/** People with a live session at the hosted backend, by the first letters of their token. */
interface Person {
  email: string;
  names?: object;
  /** No company, or "unreachable" when the backend fails at that question. */
  company?: string;
  owner?: boolean;
}
let people: Record<string, Person>;
let asked: string[];
let backend: WebServer;
const tokenOf = (name: string) => `${name}-${'t'.repeat(30)}`;

beforeAll(async () => {
  backend = await startWebServer((request, response) => {
    const { pathname, searchParams: query } = new URL(request.url!, 'http://backend');
    const { apikey, authorization = '' } = request.headers;
    const person = people[authorization.replace('Bearer ', '').split('-')[0]!];
    const answer = (status: number, body: unknown) =>
      response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));
    asked.push(`${request.method} ${pathname}`);
    if (apikey !== KEY || !person) return answer(401, { message: 'no session' });
    if (pathname === '/auth/v1/user') return answer(200, { email: person.email, user_metadata: person.names ?? {} });
    if (pathname === '/rest/v1/organizations') {
      const owns = person.owner && query.get('id') === `eq.${person.company}` && query.get('owner_email') === `eq.${person.email}`;
      return answer(200, owns ? [{ id: person.company }] : []);
    }
    if (request.method !== 'POST') return answer(404, {});
    return person.company === 'unreachable' ? answer(503, {}) : answer(200, person.company ? [{ org_id: person.company }] : []);
  });
  vi.stubEnv('TESSALINE_ID_URL', backend.address);
  vi.stubEnv('TESSALINE_ID_KEY', KEY);
});
afterAll(() => {
  vi.unstubAllEnvs();
  return backend.close();
});

let service: TestService;
beforeEach(async () => {
  people = {};
  asked = [];
  service = await startService({ signedIn: false });
});
afterEach(() => service.close());

const refused = (error: string) => ({ ok: false, error });
const come = (name: string, email = people[name]?.email ?? '') => ({ email, accessToken: tokenOf(name) });
const bridge = (name: string, email?: string) => service.api.localAuth.cloudBridge(come(name, email));
const provision = (name: string, email?: string) => service.api.localAuth.cloudProvision(come(name, email));

/** An account of this role with this address. */
function account(role: string, email: string): void {
  signIn(role, email);
  run('update users set email = ? where username = ?', email, email);
}

it('lets nobody in without a live session of exactly that address', async () => {
  account('admin', 'ann@site.example');
  people = { eve: { email: 'eve@site.example' }, ann: { email: ' ANN@site.example ' } };
  expect(await service.api.localAuth.cloudBridge({ email: 'ann@site.example', accessToken: 'x'.repeat(19) })).toEqual(
    refused('CLOUD_SESSION_INVALID'),
  );
  expect(asked).toEqual([]);
  for (const name of ['eve', 'ghost']) {
    expect(await bridge(name, 'ann@site.example')).toEqual(refused('CLOUD_SESSION_INVALID'));
    expect(await provision(name, 'ann@site.example')).toEqual(refused('CLOUD_SESSION_INVALID'));
  }
  expect(await bridge('ann', 'ann@site.example')).toMatchObject({ ok: true, session: { user: { role: { name: 'admin' } } } });
  expect(await service.api.getProjects()).toMatchObject({ success: true });
});

it('binds the installation to the company of the first administrator, and keeps other companies out', async () => {
  people = {
    pat: { email: 'pat@site.example', company: 'org-1' },
    ann: { email: 'ann@site.example', company: 'org-1' },
    max: { email: 'max@site.example', company: 'org-2' },
    lou: { email: 'lou@site.example' },
    sam: { email: 'sam@site.example', company: 'unreachable' },
  };
  expect(await bridge('ann')).toEqual(refused('NO_LOCAL_USER'));
  for (const { email } of Object.values(people)) account(email.startsWith('ann') ? 'admin' : 'pm', email);
  expect(await bridge('pat')).toMatchObject({ ok: true });
  expect(setting('cloud_org_id')).toBe('');
  expect(await bridge('ann')).toMatchObject({ ok: true });
  expect(setting('cloud_org_id')).toBe('org-1');
  expect(await bridge('max')).toEqual(refused('NOT_A_MEMBER'));
  expect(await bridge('lou')).toEqual(refused('NOT_A_MEMBER'));
  expect(await bridge('sam')).toMatchObject({ ok: true });
  run("update users set is_active = 0 where email = 'pat@site.example'");
  expect(await bridge('pat')).toEqual(refused('ACCOUNT_DEACTIVATED'));
});

it('makes accounts for members of the company, once each', async () => {
  people = {
    ann: { email: 'Ann.Lee@site.example', company: 'org-1', owner: true, names: { first_name: 'Ann', last_name: 'Lee' } },
    max: { email: 'site.lead-west@one.example', company: 'org-1' },
    two: { email: 'site.lead-west@two.example', company: 'org-1' },
    eve: { email: 'e@site.example', company: 'org-2' },
    lou: { email: 'lou@site.example' },
  };
  expect(await provision('lou')).toEqual(refused('NOT_A_MEMBER'));
  expect(await provision('ann')).toMatchObject({
    ok: true,
    session: { user: { username: 'ann.lee', display_name: 'Ann Lee', role: { name: 'admin' } } },
  });
  const twice = await Promise.all([provision('max'), provision('max')]);
  expect(twice.map(({ ok }) => ok).sort()).toEqual([false, true]);
  expect(twice).toContainEqual(refused('ACCOUNT_EXISTS'));
  expect(row("select username, display_name from users where email like '%one.example'")).toEqual({
    username: 'site.lead-west',
    display_name: 'Site Lead West',
  });
  expect(await provision('two')).toMatchObject({ session: { user: { username: 'site.lead-west2', role: { name: 'pm' } } } });
  expect(await provision('eve')).toEqual(refused('NOT_A_MEMBER'));
  setSetting('cloud_org_id', '');
  expect(await provision('eve')).toEqual(refused('INSTALL_NOT_LINKED'));
});

it('sets a forgotten password, ends all sessions and lifts the lock', async () => {
  people = { ann: { email: 'ann@site.example', company: 'org-1' }, sam: { email: 'sam@site.example', company: 'unreachable' } };
  const { localAuth } = service.api;
  const reset = (name: string, new_password = 'brand new one') => localAuth.resetViaEmail({ ...come(name), new_password });
  expect(await reset('ann')).toEqual(refused('NO_LOCAL_USER'));
  account('admin', 'ann@site.example');
  account('pm', 'sam@site.example');
  const login = () => localAuth.login({ identifier: 'ann@site.example', password: 'brand new one' });
  for (let i = 0; i < 9; i++) await login();
  expect(await login()).toMatchObject(refused('TOO_MANY_ATTEMPTS'));
  expect(await reset('ann', 'short')).toMatchObject(refused('PASSWORD_TOO_SHORT'));
  expect(await reset('ann')).toEqual({ ok: true });
  expect(value("select count(*) from user_sessions s join users u on u.id = s.user_id where u.email = 'ann@site.example'")).toBe(0);
  expect(await login()).toMatchObject({ ok: true });
  setSetting('cloud_org_id', 'org-1');
  expect(await reset('sam')).toEqual(refused('NOT_A_MEMBER'));
});
