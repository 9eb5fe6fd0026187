import type { Handlers, Id } from '../../contract/operation.ts';
import type { schedule } from '../../contract/schedule.ts';
import { type LinkedTask, predecessorFinder, predecessorNamer } from '../../rules/schedule/critical-path.ts';
import { inTransaction, rowById, rows, run } from '../core/database.ts';
import { removing, saving } from '../core/records.ts';

const tasksOf = (project: Id | null | undefined) =>
  rows<LinkedTask>('select id, wbs, predecessor from schedule_tasks where project_id = ? order by id', project);

/**
 * Runs a change of a project's tasks and keeps who follows whom. A predecessor is stored as a WBS code or id, which may name no task
 * or another one after the change: then it is written anew, or emptied when its task is gone.
 */
function keepingPredecessors<Result>(project: Id | null | undefined, change: () => Result): Result {
  return inTransaction(() => {
    const before = predecessorFinder(tasksOf(project));
    const result = change();
    const tasks = tasksOf(project);
    const [after, nameOf] = [predecessorFinder(tasks), predecessorNamer(tasks)];
    for (const { id, predecessor } of tasks) {
      const followed = before(predecessor)?.id;
      if (!followed || after(predecessor)?.id === followed) continue;
      const task = tasks.find(other => other.id === followed);
      run('update schedule_tasks set predecessor = ? where id = ?', task ? nameOf(task) : null, id);
    }
    return result;
  });
}

const save = saving('schedule_tasks');
const remove = removing('schedule_tasks', {
  after: ({ id }) => run('delete from task_dependencies where ? in (task_id, predecessor_id)', id),
});
const projectOf = (task: Id | undefined) => rowById('schedule_tasks', task)?.project_id;

export const scheduleTasks: Handlers<typeof schedule> = {
  saveScheduleTask: task => keepingPredecessors(projectOf(task?.id) ?? task?.project_id, () => save(task)),
  deleteScheduleTask: id => keepingPredecessors(projectOf(id), () => remove(id)),
};
