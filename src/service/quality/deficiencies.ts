import type { Handlers } from '../../contract/operation.ts';
import type { quality } from '../../contract/quality.ts';
import { inTransaction, row, run } from '../core/database.ts';
import { errorText } from '../core/errors.ts';
import { upsert } from '../core/writer.ts';

/** Closing the last punch list item completes an active project. This is never reversed automatically. */
function completeProject(project: number): void {
  const items = row<{ all: number; closed: number }>(
    `select count(*) as "all", sum(lower(status) = 'closed') as closed from deficiency_items where project_id = ?`,
    project,
  )!;
  if (items.all === 0 || items.closed !== items.all) return;
  const { changes } = run(
    `update projects set status = 'completed', updated_at = ? where id = ? and lower(status) = 'active'`,
    new Date().toISOString(),
    project,
  );
  if (changes > 0) console.info(`[cascade] project ${project} completed: all ${items.all} deficiencies are closed`);
}

export const deficiencies: Handlers<typeof quality, 'saveDeficiency'> = {
  saveDeficiency(deficiency) {
    return inTransaction(() => {
      const saved = upsert('deficiency_items', deficiency, deficiency.id);
      const { project_id, status } = deficiency;
      if (project_id && String(status).toLowerCase() === 'closed') {
        try {
          completeProject(project_id);
        } catch (error) {
          console.warn(`[cascade] project ${project_id} was not tested for completion: ${errorText(error)}`);
        }
      }
      return saved;
    });
  },
};
