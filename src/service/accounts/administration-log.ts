import { hostname } from 'node:os';
import type { LocalSession } from '../../contract/accounts.ts';
import { run } from '../core/database.ts';
import { errorText } from '../core/errors.ts';

interface Entry {
  actor?: Pick<LocalSession['user'], 'id' | 'username'>;
  action: string;
  /** The user it was done to. */
  target: number;
  before?: object;
  after?: object;
}

/** Who signed in, and who did what to whose account. What cannot be logged is done all the same. */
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
