import type { billing } from '../../contract/billing.ts';
import type { Handlers } from '../../contract/operation.ts';
import { num } from '../../rules/values/values.ts';
import { inTransaction, run } from '../core/database.ts';
import { upsert } from '../core/writer.ts';

export const scheduleOfValues: Handlers<typeof billing, 'saveSOV'> = {
  /** One line, or all lines of a project in place of those it has. */
  saveSOV(given) {
    if (!('rows' in given)) return upsert('schedule_of_values', given, given.id);
    const { project_id, rows } = given;
    return inTransaction(() => {
      run('delete from schedule_of_values where project_id = ?', project_id);
      return rows.map(({ id: _, ...line }) => upsert('schedule_of_values', { ...line, project_id, pct_complete: num(line.pct_complete) }));
    });
  },
};
