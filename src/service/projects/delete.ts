import type { Handlers, Id } from '../../contract/operation.ts';
import type { projects } from '../../contract/projects.ts';
import { belongingTables, belongs } from '../../schema/belonging.ts';
import { appendAudit } from '../audit/chain.ts';
import { caller, mayWriteIn } from '../core/caller.ts';
import { inTransaction, run, value } from '../core/database.ts';
import { errorText } from '../core/errors.ts';
import { columns } from '../core/writer.ts';

/** Children are deleted before their parents. */
const order = belongingTables.toReversed();

/** Removes the project's rows; its folder, its documents and what was logged about it stay. */
export function deleteProject(id: Id): { id: Id; skippedTables: string[] } {
  const { user } = caller();
  if (user && !mayWriteIn(user, 'project-setup')) throw new Error('Your role cannot delete projects');
  if (!id) return { id, skippedTables: [] };
  const name = value<string>('select name from projects where id = ?', id) ?? null;
  const skippedTables = order.filter(table => columns(table).size === 0);
  inTransaction(() => {
    for (const table of order) if (!skippedTables.includes(table)) run(`delete from ${table} where ${belongs(table)}`, { project: id });
    // The bid that won the project can be made into a project again.
    run('update bid_tracker set project_id = null where project_id = ?', id);
    if (run('delete from projects where id = ?', id).changes === 0) throw new Error(`Project ${id} not found (already deleted?)`);
  });
  try {
    appendAudit({
      module: 'projects',
      action: 'project.deleted',
      entity: 'project',
      entity_id: id,
      changes: JSON.stringify({ project_id: id, name }),
    });
  } catch (error) {
    console.error(`[db:delete-project] failed to write audit tombstone for project ${id} → ${errorText(error)}`);
  }
  if (skippedTables.length > 0)
    console.warn(`[db:delete-project] skipped non-existent tables for project ${id} → ${skippedTables.join(', ')}`);
  return { id, skippedTables };
}

export const projectDeletion: Handlers<typeof projects, 'deleteProject'> = { deleteProject };
