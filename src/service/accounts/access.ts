import type { Right } from '../../contract/operation.ts';
import { isDatabaseOpen, value } from '../core/database.ts';
import { sessionOf } from './sessions.ts';

export interface Access {
  id: number;
  username: string;
  display_name: string;
  /** Module ids; "*" grants all, "viewer:*" grants reading all. */
  permissions: string[];
}

/** Whoever holds this session, with the rights of this moment. */
export function accessOf(token: string | undefined): Access | undefined {
  const user = token && isDatabaseOpen() ? sessionOf(token)?.user : undefined;
  return user && { id: user.id, username: user.username, display_name: user.display_name, permissions: user.role.permissions };
}

export const isAdministrator = (access: Access) => access.permissions.includes('*');
/** A role without any permission, such as one whose list cannot be read, changes nothing. */
export const mayWrite = (access: Access) =>
  isAdministrator(access) || (access.permissions.length > 0 && !access.permissions.includes('viewer:*'));

/** Whether the role may change records of this module. */
export const mayWriteIn = (access: Access, module: string) =>
  isAdministrator(access) || (mayWrite(access) && access.permissions.includes(module));

export interface AccessRefusal {
  /** What the sign-in screens and the user administration know. */
  code: 'NOT_AUTHENTICATED' | 'FORBIDDEN';
  /** What everybody else reads. */
  text: string;
}

/** Why a call is refused, or nothing. Before the first account exists everybody may do everything. */
export function refusal(right: Right, access: Access | undefined): AccessRefusal | undefined {
  if (right === 'open') return undefined;
  if (!access) return value('select 1 from users limit 1') ? { code: 'NOT_AUTHENTICATED', text: 'Please sign in first' } : undefined;
  if (right === 'admin' && !isAdministrator(access)) return { code: 'FORBIDDEN', text: 'Only an administrator can do this' };
  if (right === 'write' && !mayWrite(access)) return { code: 'FORBIDDEN', text: 'Your role can view records but not change them' };
  return undefined;
}
