import type { Handlers } from '../../contract/operation.ts';
import type { schedule } from '../../contract/schedule.ts';
import { rows } from '../core/database.ts';

export const taskDependencies: Handlers<typeof schedule> = {
  getDependencies: project =>
    rows('select d.* from task_dependencies d join schedule_tasks t on t.id = d.task_id where t.project_id = ?', project),
};
