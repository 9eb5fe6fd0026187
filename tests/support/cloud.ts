import { startWebServer, type WebServer } from './web-server.ts';

interface Member {
  id: string;
  email: string;
  full_name: string;
  role: string;
  is_active: boolean;
  accepted_at: string | null;
  last_login_at: string | null;
  permissions_json: Record<string, boolean>;
}

export interface MakersService extends WebServer {
  /** Requests in their order, as "POST /v1/auth/login". */
  asked: string[];
  /** The bodies of the requests, by the same names. */
  bodies: Record<string, unknown[]>;
  /** Status and body with which to answer a request of such a name, in place of the usual. */
  replies: Record<string, [status: number, body: unknown]>;
  members: Member[];
  /** Expires all access tokens issued so far; refresh tokens stay valid. */
  expire(): void;
}

const MODULES = ['cost-control', 'estimating', 'feedback', 'landing', 'schedule', 'settings', 'user-management', 'vendors'];
const PASSWORD = 'northern-light';

/** A fake of the cloud API, with one company whose owner is owner@north.ca. */
export async function startMakersService(): Promise<MakersService> {
  const member = (id: string, full_name: string, role: string, more: Partial<Member> = {}): Member => ({
    id,
    email: `${id}@north.ca`,
    full_name,
    role,
    is_active: true,
    accepted_at: '2026-01-05T15:00:00Z',
    last_login_at: '2026-04-09T15:00:00Z',
    permissions_json: {},
    ...more,
  });
  const members = [
    member('owner', 'Ada North', 'owner'),
    member('pat', 'Pat Roy', 'pm'),
    member('new', '', 'viewer', { accepted_at: null, last_login_at: null }),
  ];
  const asked: string[] = [];
  const bodies: MakersService['bodies'] = {};
  const replies: MakersService['replies'] = { 'GET /health': [200, {}] };
  const pairs = new Map<string, string>();
  let count = 0;
  const newPair = (user: string) => {
    const pair = { accessToken: `access-${++count}`, refreshToken: `refresh-${count}` };
    pairs.set(pair.accessToken, user).set(pair.refreshToken, user);
    return pair;
  };
  const about = (user: Member) => ({
    user: { id: user.id, email: user.email, role: user.role },
    org: { name: 'North Builders' },
    permissions: Object.fromEntries(MODULES.map(id => [id, user.role === 'owner'])),
  });

  const answer = (
    method: string,
    path: string,
    body: Record<string, string & Record<string, boolean>>,
    token: string,
  ): [number, unknown] => {
    const caller = members.find(({ id }) => id === pairs.get(token));
    switch (`${method} ${path}`) {
      case 'POST /v1/auth/login': {
        const user = members.find(({ email }) => email === body['email']);
        if (!user || body['password'] !== PASSWORD) return [401, { error: 'invalid_credentials' }];
        return [200, { ...newPair(user.id), ...about(user) }];
      }
      case 'POST /v1/auth/refresh': {
        const user = pairs.get(body['refreshToken'] ?? '');
        return user ? [200, newPair(user)] : [401, { error: 'invalid_token' }];
      }
      case 'POST /v1/auth/logout':
        pairs.delete(body['refreshToken'] ?? '');
        return [200, {}];
    }
    if (!caller) return [401, { error: 'invalid_token' }];
    switch (`${method} ${path}`) {
      case 'GET /v1/users/me':
        return [200, about(caller)];
      case 'GET /v1/users':
        return [200, { users: members }];
      case 'GET /v1/users/modules':
        return [200, { modules: MODULES }];
      case 'POST /v1/users/invite': {
        if (members.some(({ email }) => email === body['email'])) return [409, { error: 'email_already_in_org' }];
        members.push(member(`m${members.length}`, '', body['role']!, { email: body['email']!, accepted_at: null, last_login_at: null }));
        return [200, { acceptUrl: 'https://app.tessaline.example/accept/3f9c' }];
      }
      case 'GET /v1/analytics/activity':
        return [
          200,
          {
            users: [
              { userId: 'owner', fullName: 'Ada North', email: 'owner@north.ca', totalEvents: 40, modulesUsed: 5, modulesList: MODULES },
              {
                userId: 'pat',
                fullName: 'Pat "PM" Roy',
                email: 'pat@north.ca',
                totalEvents: 80,
                modulesUsed: 1,
                modulesList: ['schedule'],
              },
            ],
          },
        ];
    }
    const changed = method === 'PATCH' ? members.find(({ id }) => path === `/v1/users/${id}`) : undefined;
    if (!changed) return [404, { error: 'not_found' }];
    if (changed.role === 'owner' && body['role'] !== 'owner') return [409, { error: 'cannot_demote_last_owner' }];
    Object.assign(changed, { role: body['role'], is_active: body['isActive'], permissions_json: body['permissions'] });
    return [200, {}];
  };

  const server = await startWebServer(async (request, response) => {
    const headers = {
      'access-control-allow-origin': request.headers.origin ?? '*',
      'access-control-allow-headers': 'content-type, authorization',
      'access-control-allow-methods': 'GET, POST, PATCH',
      'content-type': 'application/json',
    };
    if (request.method === 'OPTIONS') return void response.writeHead(204, headers).end();
    const { pathname } = new URL(request.url!, 'http://maker');
    let text = '';
    for await (const part of request) text += part;
    const name = `${request.method} ${pathname}`;
    asked.push(name);
    if (text) bodies[name] = [...(bodies[name] ?? []), JSON.parse(text)];
    const token = (request.headers.authorization ?? '').replace('Bearer ', '');
    const [status, body] = replies[name] ?? answer(request.method!, pathname, text ? JSON.parse(text) : {}, token);
    response.writeHead(status, headers).end(Buffer.isBuffer(body) ? body : JSON.stringify(body));
  });
  return {
    ...server,
    asked,
    bodies,
    replies,
    members,
    expire() {
      for (const token of [...pairs.keys()]) if (token.startsWith('access')) pairs.delete(token);
    },
  };
}
