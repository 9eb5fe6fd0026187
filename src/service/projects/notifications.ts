import type { Handlers } from '../../contract/operation.ts';
import type { projects } from '../../contract/projects.ts';
import { rows, run } from '../core/database.ts';

/** Messages of the whole company show in every project. */
export const notifications: Handlers<typeof projects, 'getNotifications' | 'markNotificationRead' | 'dismissNotification'> = {
  getNotifications: project =>
    rows(
      `select * from notifications where dismissed = 0 and (@project is null or project_id is null or project_id = @project)
       order by created_at desc`,
      { project: project || null },
    ),
  markNotificationRead(id) {
    run('update notifications set read = 1 where id = ?', id);
    return { id };
  },
  dismissNotification(id) {
    run('update notifications set dismissed = 1 where id = ?', id);
    return { id };
  },
};
