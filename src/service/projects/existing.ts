import type { Id } from '../../contract/operation.ts';
import { existing } from '../core/database.ts';

export const existingProject = (id: Id) => existing('projects', id, `project ${id} not found`);

/** Refuses a record of a project that is gone, as when another computer has deleted it: its money would count nowhere. */
export function assertProjectExists({ project_id }: { project_id?: Id | null }): void {
  if (project_id) existingProject(project_id);
}
