/*
 * Declares the tables for roles, users and their sessions, and the logs of what was changed. A
 * user needs a role, and a session needs a user. The references marked "refuse" keep a role from
 * being deleted while a user holds it, and a user while an admin log entry or another account
 * names them. Such an account can still be switched off through is_active. These guards hold only
 * while SQLite enforces foreign keys.
 */
import { integer, now, table, text } from '../columns.ts';

/**
 * Role names have to stay unique, because adding the built-in roles relies on a conflict on the
 * name to skip those already there. Usernames are unique regardless of case. In audit_log,
 * project_id is a plain number without a reference, so entries can outlive their project, and
 * projectTables leaves the table out for the same reason. The index on project_id and descending
 * timestamp suits reading one project's newest entries first.
 */
export const accounts = {
  roles: table(
    {
      name: text().required().unique(),
      display_name: text().required(),
      is_builtin: integer(0).required(),
      permissions: text().required(),
      description: text(),
      created_at: text(now).required(),
      updated_at: text(),
    },
    { closed: true },
  ),
  users: table(
    {
      username: text().required().unique(),
      display_name: text().required(),
      email: text(),
      password_hash: text().required(),
      password_must_change: integer(0).required(),
      role_id: integer().required().references('roles', 'refuse'),
      is_active: integer(1).required(),
      is_builtin: integer(0).required(),
      created_at: text(now).required(),
      created_by: integer().references('users', 'refuse'),
      deactivated_at: text(),
      deactivated_by: integer().references('users', 'refuse'),
      last_login_at: text(),
    },
    {
      closed: true,
      noCase: ['username'],
      indexes: [
        { name: 'idx_users_active', on: 'is_active, role_id' },
        { name: 'idx_users_role', on: 'role_id' },
      ],
    },
  ),
  user_sessions: table(
    {
      token: text().key(),
      user_id: integer().required().references('users'),
      created_at: text(now).required(),
      expires_at: text().required(),
      last_seen_at: text(),
      machine: text(),
      user_agent: text(),
    },
    {
      closed: true,
      indexes: [
        { name: 'idx_sessions_user', on: 'user_id' },
        { name: 'idx_sessions_exp', on: 'expires_at' },
      ],
    },
  ),
  custom_roles: table(
    {
      name: text().required(),
      description: text(''),
      color: text('#1e40af'),
      permissions_json: text('{}'),
      created_at: text(now),
      updated_at: text(now),
    },
    { closed: true },
  ),
  admin_audit_log: table(
    {
      actor_user_id: integer().references('users', 'refuse'),
      actor_username: text(),
      action: text().required(),
      target_type: text(),
      target_id: text(),
      before_value: text(),
      after_value: text(),
      machine: text(),
      at: text(now).required(),
      reason: text(),
    },
    {
      closed: true,
      indexes: [
        { name: 'idx_audit_at', on: 'at' },
        { name: 'idx_audit_actor', on: 'actor_user_id, at' },
      ],
    },
  ),
  audit_log: table(
    {
      project_id: integer(),
      module: text(),
      table_name: text(),
      record_id: integer(),
      field_name: text(),
      old_value: text(),
      new_value: text(),
      action: text(),
      user_name: text('User'),
      timestamp: text(now),
      chain_hash: text(),
    },
    {
      closed: true,
      indexes: [
        { name: 'idx_audit_log_project_ts', on: 'project_id, timestamp desc' },
        { name: 'idx_audit_log_ts', on: 'timestamp' },
      ],
    },
  ),
  estimate_audit_log: table(
    {
      estimate_id: integer().required(),
      field: text().required(),
      before_value: text(),
      after_value: text(),
      changed_by: text(),
      changed_at: text(now),
      reason: text(),
    },
    { closed: true, indexes: [{ name: 'idx_estimate_audit_log_est', on: 'estimate_id, changed_at' }] },
  ),
};
