import type { billing } from '../../contract/billing.ts';
import type { Handlers, Id } from '../../contract/operation.ts';
import { num } from '../../rules/values/values.ts';
import type { Row } from '../../schema/tables.ts';
import { inTransaction, rows, run } from '../core/database.ts';
import { upsert } from '../core/writer.ts';

export const scheduleOf = (project: Id) =>
  rows<Row<'schedule_of_values'>>('select * from schedule_of_values where project_id = ?', project);

export const scheduleOfValues: Handlers<typeof billing> = {
  /** One line, or all lines of a project in place of those it has. */
  saveSOV(record) {
    if (!('rows' in record)) return upsert('schedule_of_values', record, record.id);
    const { project_id, rows: lines } = record;
    if (!project_id) throw new Error('The schedule of values needs a project');
    return inTransaction(() => {
      // A line stays tied to its change order, also when the screen does not send the link back.
      const changeOrders = new Map<unknown, Id | null>(scheduleOf(project_id).map(line => [line.id, line.co_id]));
      run('delete from schedule_of_values where project_id = ?', project_id);
      return lines.map(({ id, ...line }) =>
        upsert('schedule_of_values', {
          ...line,
          project_id,
          pct_complete: num(line.pct_complete),
          co_id: line.co_id ?? changeOrders.get(id) ?? null,
        }),
      );
    });
  },
};
