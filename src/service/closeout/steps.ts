import type { closeout } from '../../contract/closeout.ts';
import type { Handlers, Id } from '../../contract/operation.ts';
import type { Row } from '../../schema/tables.ts';
import { inTransaction, rowById, rows } from '../core/database.ts';
import { insertRow } from '../core/writer.ts';

const STANDARD_STEPS = {
  sp_certified: 'Substantial Performance certified',
  sp_published: 'SP certificate published / notice given',
  lien_window_closed: 'Lien period closed (per province)',
  holdback_released: 'Holdback released to subs + GC',
  asbuilt_received: 'As-built drawings received',
  omanual_received: 'O&M manuals received',
  training_complete: 'Owner training complete',
  fc_certified: 'Final Completion certified',
  warranty_started: 'Warranty period started',
  final_payment: 'Final payment received',
};

const stepsOf = (project: Id) =>
  rows<Row<'project_closeout_steps'>>('select * from project_closeout_steps where project_id = ? order by sort_order, id', project);

export const closeoutSteps: Handlers<typeof closeout> = {
  /** Only a project without any step gets the standard ones: what was deleted does not come back. */
  getCloseoutChecklist(project) {
    const steps = stepsOf(project);
    if (steps.length > 0 || !rowById('projects', project)) return steps;
    return inTransaction(() => {
      // Check again under the write lock: another computer may have been first.
      if (stepsOf(project).length === 0) {
        Object.entries(STANDARD_STEPS).forEach(([step_key, label], index) => {
          insertRow('project_closeout_steps', { project_id: project, step_key, label, sort_order: index + 1 });
        });
      }
      return stepsOf(project);
    });
  },
};
