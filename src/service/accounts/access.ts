import type { Right } from '../../contract/operation.ts';
import { row, value } from '../database.ts';

export interface Access {
  id: number;
  username: string;
  display_name: string;
  /** Module ids; "*" grants all, "viewer:*" grants reading all. */
  permissions: string[];
}

/** Whoever holds this session, with the rights of this moment. */
export function accessOf(token: string | undefined): Access | undefined {
  if (!token) return undefined;
  const found = row<{ id: number; username: string; display_name: string; permissions: string }>(
    `select u.id, u.username, u.display_name, r.permissions from user_sessions s join users u on u.id = s.user_id join roles r on r.id = u.role_id
     where s.token = ? and u.is_active = 1 and s.expires_at > ?`,
    token,
    new Date().toISOString(),
  );
  if (!found) return undefined;
  let permissions: unknown = [];
  try {
    permissions = JSON.parse(found.permissions);
  } catch {
    // A role whose list cannot be read grants nothing.
  }
  return { ...found, permissions: Array.isArray(permissions) ? permissions.map(String) : [] };
}

export const isAdministrator = (access: Access) => access.permissions.includes('*');
export const mayWrite = (access: Access) => !access.permissions.includes('viewer:*') || isAdministrator(access);

/** Why a call is refused, or nothing. Before the first account exists everybody may do everything. */
export function refusal(right: Right, access: Access | undefined): string | undefined {
  if (right === 'open') return undefined;
  if (!access) return value('select 1 from users limit 1') ? 'Please sign in first' : undefined;
  if (right === 'admin' && !isAdministrator(access)) return 'Only an administrator can do this';
  if (right === 'write' && !mayWrite(access)) return 'Your role can view records but not change them';
  return undefined;
}
