import type { Row } from '../schema/tables.ts';
import { admin, type Id, open, type Refusal, read } from './operation.ts';

export interface LocalSession {
  token: string;
  user: {
    id: Id;
    username: string;
    display_name: string;
    email: string | null;
    role: { id: Id; name: string; display_name: string; permissions: string[] };
    password_must_change: boolean;
    created_at: string;
  };
}

export interface AuthStatus {
  mode: 'local-multi';
  needsSetup: boolean;
  session: LocalSession | null;
}

/** `error` is a code for the screens; `message` adds readable detail. */
type Done = { ok: true } | (Refusal & { message?: string });
type SignedIn = { ok: true; session: LocalSession } | (Refusal & { message?: string });
type CloudSignIn = { email: string; accessToken: string };

export interface Login {
  identifier?: string;
  email?: string;
  username?: string;
  password: string;
}

export interface LocalAccount {
  id: Id;
  username: string;
  display_name: string;
  email: string | null;
  is_active: 0 | 1;
  is_builtin: 0 | 1;
  password_must_change: 0 | 1;
  created_at: string;
  deactivated_at: string | null;
  last_login_at: string | null;
  role_id: Id;
  role_name: string;
  role_display: string;
}

export interface LocalRole {
  id: Id;
  name: string;
  display_name: string;
  is_builtin: 0 | 1;
  /** Module ids; "*" grants all, "viewer:*" grants reading all. */
  permissions: string[];
  description: string | null;
  created_at: string;
}

export const localAuth = {
  /**
   * Returns the user of this session token and binds the session to the calling window. Also a keep-alive: windows call it
   * periodically while the user is active, otherwise the session times out.
   */
  status: open.unwrapped<(token?: string | null) => AuthStatus>(),
  setupAdmin: open.unwrapped<(account: { username?: string; display_name: string; password: string; email: string }) => SignedIn>(),
  /** "TOO_MANY_ATTEMPTS" comes with the remaining lockout in minutes. */
  login: open.unwrapped<(login: Login) => SignedIn | (Refusal & { lockedMinutes: number })>(),
  cloudBridge: open.unwrapped<(account: CloudSignIn) => SignedIn>(),
  cloudProvision: open.unwrapped<(account: CloudSignIn) => SignedIn>(),
  logout: open.unwrapped<(token?: string | null) => Done>(),
  changePassword: read.unwrapped<(change: { token: string; current_password: string; new_password: string }) => Done>(),
  resetViaEmail: open.unwrapped<(reset: { email: string; new_password: string; accessToken: string }) => Done>(),
  saveCredentials: open.unwrapped<(credentials: { username: string; password?: string }) => { ok: true } | { error: string }>(),
  getCredentials: open.unwrapped<() => { ok: true; creds: { username: string; identifier?: string; password: string } | null }>(),
  clearCredentials: open.unwrapped<() => { ok: true }>(),
  listUsers: admin.unwrapped<(token: string) => { ok: true; users: LocalAccount[] } | Refusal>(),
  listRoles: read.unwrapped<(token: string) => { ok: true; roles: LocalRole[] } | Refusal>(),
  createUser:
    admin.unwrapped<
      (account: {
        token: string;
        username: string;
        display_name: string;
        email?: string | null;
        role_id: Id;
        /** If missing or shorter than 8 characters, the account gets a temporary password. */
        password?: string;
      }) => { ok: true; user_id: Id; temp_password: string | null } | (Refusal & { message?: string })
    >(),
  updateUser:
    admin.unwrapped<
      (account: { token: string; user_id: Id; display_name?: string; email?: string | null; role_id?: Id; is_active?: 0 | 1 }) => Done
    >(),
  resetPassword: admin.unwrapped<(account: { token: string; user_id: Id }) => { ok: true; temp_password: string } | Refusal>(),
  auditLog:
    admin.unwrapped<
      (page: { token: string; limit?: number; offset?: number }) => { ok: true; entries: Row<'admin_audit_log'>[] } | Refusal
    >(),
};

/** The cloud sign-in's tokens, in protected storage. */
export const auth = {
  readTokens: open.unwrapped<() => Record<string, unknown> | null>(),
  writeTokens: open.unwrapped<(tokens: Record<string, unknown>) => { ok: true } | { error: string }>(),
  clearTokens: open.unwrapped<() => { ok: true }>(),
};

interface CustomRole {
  id?: Id;
  name?: string;
  description?: string;
  color?: string;
  permissions?: Record<string, unknown>;
}

export const accounts = {
  listCustomRoles: read<() => Row<'custom_roles'>[]>({ channel: 'custom-roles:list' }),
  saveCustomRole: admin<(role: CustomRole) => { id: Id }>({ channel: 'custom-roles:save' }),
  deleteCustomRole: admin<(id: Id) => { id: Id }>({ channel: 'custom-roles:delete' }),
};
