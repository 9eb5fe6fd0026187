import type { Row } from '../schema/tables.ts';
import { type Id, read, records, type Saved, write } from './operation.ts';

/** A stored summary under the project's live figures. */
type HoldbackPosition = Row<'holdback_summary'> & { below_statutory_min: 0 | 1 };

interface LienSafety {
  safe: boolean;
  reason: string;
  waiver_through?: number;
  proposed_paid?: number;
}

export const holdback = {
  ...records('holdback_releases', {
    list: 'getHoldbackReleases',
    remove: 'deleteHoldbackRelease',
    by: 'project_id',
    order: '-release_date',
  }),
  saveHoldbackRelease: write<(release: Saved<'holdback_releases'>) => { id: Id }>(),
  ...records('lien_holdback_releases', {
    list: 'getLienHoldbackReleases',
    save: 'saveLienHoldbackRelease',
    remove: 'deleteLienHoldbackRelease',
    by: 'project_id',
    order: '-created_at',
  }),
  ...records('liens', { list: 'getLiens', save: 'saveLien', remove: 'deleteLien', by: 'project_id', order: '-date_filed' }),
  ...records('lien_waivers', {
    list: 'getLienWaivers',
    save: 'saveLienWaiver',
    by: 'project_id',
    order: '-created_at',
  }),

  // No screen calls these.
  getHoldback: read<(project: Id) => HoldbackPosition[]>(),
  ...records('holdback_summary', { save: 'saveHoldback' }),
  ...records('lien_waivers', { remove: 'deleteLienWaiver' }),
  checkLienSafety: read<(payment: { subId: Id; paymentAmount: number }) => LienSafety>(),
};
