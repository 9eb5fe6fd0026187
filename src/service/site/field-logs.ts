import type { Handlers } from '../../contract/operation.ts';
import type { site } from '../../contract/site.ts';
import { inTransaction, row, rows, run, value } from '../core/database.ts';
import { assertValidValues, insertRow, knownFields } from '../core/writer.ts';
import { assertProjectExists } from '../projects/existing.ts';

export const fieldLogs: Handlers<typeof site, 'getFieldLogs' | 'getFieldLog' | 'saveFieldLog'> = {
  getFieldLogs: project =>
    rows('select date, weather, workforce_count, hours_worked, delays from field_logs where project_id = ? order by date desc', project),
  getFieldLog: (project, date) => row('select * from field_logs where project_id = ? and date = ?', project, date) ?? null,

  /** A project has one log a day: the row is found by date, never by id. */
  saveFieldLog(log) {
    const fields = knownFields('field_logs', log ?? {});
    const names = Object.keys(fields);
    if (names.length === 0) throw new Error('No valid fields to save in field_logs');
    return inTransaction(() => {
      const id = value<number>('select id from field_logs where project_id = ? and date = ?', log.project_id, log.date);
      assertValidValues('field_logs', fields, id);
      assertProjectExists(log);
      if (!id) return insertRow('field_logs', fields);
      run(`update field_logs set ${names.map(name => `${name} = @${name}`).join(', ')} where id = @id`, { ...fields, id });
      return { id };
    });
  },
};
