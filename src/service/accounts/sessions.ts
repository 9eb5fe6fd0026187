import { hostname } from 'node:os';
import type { LocalSession } from '../../contract/accounts.ts';
import { caller, isAdministrator } from '../core/caller.ts';
import { row, run, statement } from '../core/database.ts';
import { generateSessionToken } from './passwords.ts';

const SESSION_DAYS = 28;

interface Found {
  id: number;
  username: string;
  display_name: string;
  email: string | null;
  password_must_change: number;
  created_at: string;
  is_active: number;
  expires_at: string;
  seen: number;
  idle_minutes: string | null;
  role_id: number;
  role_name: string;
  role_display: string;
  permissions: string;
}

/** A list that cannot be read grants nothing. */
export function permissionsIn(text: string): string[] {
  try {
    const permissions: unknown = JSON.parse(text);
    return Array.isArray(permissions) ? permissions.map(String) : [];
  } catch {
    return [];
  }
}

function isOver({ expires_at, seen, idle_minutes }: Found): boolean {
  const idle = Number(idle_minutes) || 0;
  return expires_at < new Date().toISOString() || (idle > 0 && Date.now() / 1000 - seen > idle * 60);
}

/** The session's user with their current role and permissions. */
export function sessionOf(token: unknown): LocalSession | undefined {
  if (typeof token !== 'string' || !token) return undefined;
  const found = row<Found>(
    `select u.id, u.username, u.display_name, u.email, u.password_must_change, u.created_at, u.is_active, s.expires_at,
       unixepoch(coalesce(s.last_seen_at, s.created_at)) as seen,
       (select value from app_settings where key = 'session_timeout_minutes') as idle_minutes,
       r.id as role_id, r.name as role_name, r.display_name as role_display, r.permissions
     from user_sessions s join users u on u.id = s.user_id join roles r on r.id = u.role_id where s.token = ?`,
    token,
  );
  if (found?.is_active !== 1) return undefined;
  if (isOver(found)) {
    runWithoutNotice('delete from user_sessions where token = ?', token);
    return undefined;
  }
  const { id, username, display_name, email, created_at } = found;
  const role = {
    id: found.role_id,
    name: found.role_name,
    display_name: found.role_display,
    permissions: permissionsIn(found.permissions),
  };
  return { token, user: { id, username, display_name, email, role, password_must_change: found.password_must_change === 1, created_at } };
}

/** Sessions are updated on every call, which must not send change notices. */
const runWithoutNotice = (sql: string, token: string) => void statement(sql).run(token);

/** Like `sessionOf`, but also keeps the session alive. */
export function resolveSession(token: unknown): LocalSession | undefined {
  const session = sessionOf(token);
  if (session) runWithoutNotice("update user_sessions set last_seen_at = datetime('now') where token = ?", session.token);
  return session;
}

export function requireActor(token: unknown): LocalSession {
  const session = resolveSession(token);
  if (!session) throw new Error('NOT_AUTHENTICATED');
  return session;
}

export function requireAdministrator(token: unknown): LocalSession {
  const session = requireActor(token);
  if (!isAdministrator(session.user.role)) throw new Error('FORBIDDEN');
  return session;
}

/** Signs the user in on the calling window. */
export function openSession(user: number, agent: 'desktop' | 'desktop-cloud-sso' | 'desktop-cloud-provision'): LocalSession {
  const token = generateSessionToken();
  run(
    `insert into user_sessions (token, user_id, expires_at, last_seen_at, machine, user_agent) values (?, ?, ?, datetime('now'), ?, ?)`,
    token,
    user,
    new Date(Date.now() + SESSION_DAYS * 24 * 3_600_000).toISOString(),
    hostname(),
    agent,
  );
  run("update users set last_login_at = datetime('now') where id = ?", user);
  const session = requireActor(token);
  caller().connection.token = token;
  return session;
}

export const endSessions = (user: number, butToken = '') =>
  run('delete from user_sessions where user_id = ? and token <> ?', user, butToken);
