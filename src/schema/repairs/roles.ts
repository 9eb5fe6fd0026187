import type Database from 'better-sqlite3';
import { builtInRoles } from './built-in-roles.ts';

/** A role of the same name that is there already keeps its permissions. */
export function addBuiltInRoles(database: Database.Database): void {
  const add = database.prepare(
    `insert into roles (name, display_name, is_builtin, permissions, description) values (?, ?, 1, ?, ?) on conflict (name) do nothing`,
  );
  for (const role of builtInRoles) add.run(role.name, role.displayName, JSON.stringify(role.permissions), role.description);
}
