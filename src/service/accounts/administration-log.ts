import { hostname } from 'node:os';
import type { LocalSession } from '../../contract/accounts.ts';
import { run } from '../core/database.ts';
import { errorText } from '../core/errors.ts';

interface Entry {
  actor?: Pick<LocalSession['user'], 'id' | 'username'>;
  action: string;
  /** The affected user. */
  target: number;
  before?: object;
  after?: object;
}

/** Logs sign-ins and account changes. A logging failure does not fail the action. */
export function logAdministration({ actor, action, target, before, after }: Entry): void {
  try {
    run(
      `insert into admin_audit_log (actor_user_id, actor_username, action, target_type, target_id, before_value, after_value, machine)
       values (?, ?, ?, 'user', ?, ?, ?, ?)`,
      actor?.id,
      actor?.username,
      action,
      String(target),
      before && JSON.stringify(before),
      after && JSON.stringify(after),
      hostname(),
    );
  } catch (error) {
    console.warn(`[auth.audit] failed to log: ${errorText(error)}`);
  }
}
