import type { Handlers } from '../../contract/operation.ts';
import type { schedule } from '../../contract/schedule.ts';
import { taskDays } from '../../rules/schedule/critical-path.ts';
import { addDaysIso } from '../../rules/values/dates.ts';
import { strictNum } from '../../rules/values/values.ts';
import type { Row } from '../../schema/tables.ts';
import { inTransaction, rows, run } from '../core/database.ts';
import { assertValidValues, insertRow } from '../core/writer.ts';

/** The finish date moved by these days; an invalid date is left unchanged. */
const moved = (end: string, days: number) => (addDaysIso(end, 0) === end.slice(0, 10) ? addDaysIso(end, days) : end);

export const weatherDays: Handlers<typeof schedule, 'logWeatherDay'> = {
  /** Every unfinished task that was under way on the lost day ends later by as many days, and lasts longer unless its duration was typed. */
  logWeatherDay({ project_id, weather_date, reason, impact_days }) {
    assertValidValues('weather_days', { weather_date, impact_days });
    const days = Math.max(1, strictNum(impact_days) || 1);
    return inTransaction(() => {
      const tasks = rows<Row<'schedule_tasks'>>(
        `select id, start_date, end_date, duration from schedule_tasks
         where project_id = ? and coalesce(status, '') <> 'completed' and start_date <> '' and start_date <= ? and end_date >= ?`,
        project_id,
        weather_date,
        weather_date,
      );
      for (const task of tasks) {
        const end_date = moved(task.end_date!, days);
        const duration = task.duration === taskDays(task) ? taskDays({ ...task, end_date }) : task.duration;
        run('update schedule_tasks set end_date = ?, duration = ? where id = ?', end_date, duration, task.id);
      }
      const day = { project_id, weather_date, reason: reason || '', impact_days: days, tasks_shifted: tasks.length };
      return { id: insertRow('weather_days', day).id, tasks_shifted: tasks.length };
    });
  },
};
