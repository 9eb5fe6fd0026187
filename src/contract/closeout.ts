import type { Row } from '../schema/tables.ts';
import { type Id, read, records } from './operation.ts';

export const closeout = {
  ...records('risks', { list: 'getRisks', save: 'saveRisk', remove: 'deleteRisk', by: 'project_id', order: '-risk_score' }),
  ...records('permits', { list: 'getPermits', save: 'savePermit', remove: 'deletePermit', by: 'project_id', order: 'type' }),
  getRegulatoryInspections: read<(project: Id) => (Row<'regulatory_inspections'> & { permit_number: string | null })[]>(),
  ...records('regulatory_inspections', { save: 'saveRegulatoryInspection', remove: 'deleteRegulatoryInspection' }),
  ...records('lessons_learned', {
    list: 'getLessonsLearned',
    save: 'saveLessonLearned',
    remove: 'deleteLessonLearned',
    by: 'project_id',
    order: '-created_date',
  }),

  /** A project's steps to closeout; reading them the first time creates the standard ones. */
  getCloseoutChecklist: read<(project: Id) => Row<'project_closeout_steps'>[]>({ channel: 'db:get-closeout-steps' }),
  ...records('project_closeout_steps', { save: 'saveCloseoutStep' }),
  ...records('closeout_checklist', { list: 'getCloseoutItems', save: 'saveCloseoutItem', by: 'project_id', order: 'category, item' }),
  ...records('warranties', {
    list: 'getWarranties',
    save: 'saveWarranty',
    remove: 'deleteWarranty',
    by: 'project_id',
    order: 'end_date',
    parts: { warranty_claims: 'warranty_id' },
  }),
  getWarrantyClaims: read<(project: Id) => (Row<'warranty_claims'> & { item_name: string | null })[]>(),
  ...records('warranty_claims', { save: 'saveWarrantyClaim', remove: 'deleteWarrantyClaim' }),

  // No screen calls these.
  ...records('project_claims', {
    list: 'listProjectClaims',
    save: 'saveProjectClaim',
    remove: 'deleteProjectClaim',
    by: 'project_id',
    order: '-event_date, -id',
  }),
  ...records('warranty_items', { list: 'getWarrantyItems', save: 'saveWarrantyItem', by: 'project_id', order: 'expiry_date' }),
};
