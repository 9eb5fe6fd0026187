import type { Row } from '../schema/tables.ts';
import { type Id, read, records, write } from './operation.ts';

export interface RfiImpact {
  openCount: number;
  pendingCostImpact: number;
  pendingScheduleDays: number;
  costImpactCount: number;
  scheduleImpactCount: number;
}

export const documents = {
  /** With a folder, the documents filed there or of that type. */
  getDocuments: read<(project: Id, folder?: string) => Row<'documents'>[]>(),
  ...records('documents', { save: 'saveDocument', remove: 'deleteDocument' }),
  ...records('rfis', {
    list: 'getRFIs',
    save: 'saveRFI',
    remove: 'deleteRFI',
    by: 'project_id',
    order: 'rfi_number',
    parts: { rfi_files: 'rfi_id' },
  }),
  getRFIImpactRollup: read<(project: Id) => RfiImpact>(),
  ...records('submittals', {
    list: 'getSubmittals',
    save: 'saveSubmittal',
    remove: 'deleteSubmittal',
    by: 'project_id',
    order: 'submittal_number',
  }),

  ...records('correspondence', {
    list: 'getCorrespondence',
    save: 'saveCorrespondence',
    remove: 'deleteCorrespondence',
    by: 'project_id',
    order: '-date',
  }),
  ...records('meeting_minutes', { list: 'getMeetings', save: 'saveMeeting', remove: 'deleteMeeting', by: 'project_id', order: '-date' }),
  ...records('action_items', {
    list: 'getActionItems',
    save: 'saveActionItem',
    remove: 'deleteActionItem',
    by: 'project_id',
    order: 'due_date',
  }),
  ...records('contacts', {
    list: 'getContacts',
    save: 'saveContact',
    remove: 'deleteContact',
    by: 'project_id',
    order: 'last_name, first_name',
  }),

  // No screen calls these.
  ...records('rfi_files', { list: 'getRFIFiles', save: 'saveRFIFile', by: 'rfi_id' }),
  convertRfiToCo: write<(rfi: { rfiId: Id }) => { id: Id; alreadyConverted?: true }>(),
};
