import type { billing } from '../../contract/billing.ts';
import type { Handlers, Id } from '../../contract/operation.ts';
import { withChangeOrdersSince } from '../../rules/billing/sov-lines.ts';
import { num } from '../../rules/values/values.ts';
import type { Row } from '../../schema/tables.ts';
import { inTransaction, rows, run } from '../core/database.ts';
import { upsert } from '../core/writer.ts';
import { assertProjectExists } from '../projects/existing.ts';

export const scheduleOf = (project: Id) =>
  rows<Row<'schedule_of_values'>>('select * from schedule_of_values where project_id = ?', project);

export const scheduleOfValues: Handlers<typeof billing> = {
  /** Saves one line, or replaces all lines of a project. */
  saveSOV(record) {
    assertProjectExists(record);
    if (!('rows' in record)) return upsert('schedule_of_values', record, record.id);
    const { project_id, rows: lines, loaded = [] } = record;
    if (!project_id) throw new Error('The schedule of values needs a project');
    return inTransaction(() => {
      const current = scheduleOf(project_id);
      // A line stays tied to its change order, also when the caller does not send the link back.
      const changeOrders = new Map<unknown, Id | null>(current.map(line => [line.id, line.co_id]));
      const linked = lines.map(line => ({ ...line, co_id: line.co_id ?? changeOrders.get(line.id) ?? null }));
      run('delete from schedule_of_values where project_id = ?', project_id);
      return withChangeOrdersSince(linked, loaded, current).map(({ id: _id, ...line }) =>
        upsert('schedule_of_values', { ...line, project_id, pct_complete: num(line.pct_complete) }),
      );
    });
  },
};
