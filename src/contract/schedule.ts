import type { Row } from '../schema/tables.ts';
import { type Id, read, records, write } from './operation.ts';

export const schedule = {
  ...records('schedule_tasks', {
    list: 'getScheduleTasks',
    save: 'saveScheduleTask',
    remove: 'deleteScheduleTask',
    by: 'project_id',
    order: 'id',
  }),
  getDependencies: read<(project: Id) => Row<'task_dependencies'>[]>(),
  logWeatherDay:
    write<(day: { project_id: Id; weather_date: string; reason?: string; impact_days?: number }) => { id: Id; tasks_shifted: number }>(),

  // No screen calls these.
  ...records('task_dependencies', { save: 'saveDependency' }),
  ...records('weather_days', { list: 'getWeatherDays', remove: 'deleteWeatherDay', by: 'project_id', order: '-weather_date' }),
};
