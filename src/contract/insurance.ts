import type { Row } from '../schema/tables.ts';
import { type Id, read, records } from './operation.ts';

export const insurance = {
  ...records('insurance_bonds', {
    list: 'getBonds',
    save: 'saveBond',
    remove: 'deleteBond',
    by: 'project_id',
    order: 'expiry_date',
    channels: { list: 'db:get-insurance-bonds', save: 'db:save-insurance-bond', remove: 'db:delete-insurance-bond' },
  }),

  // No screen calls these.
  /** A project's policies and the company's; without a project the company's. */
  listInsurancePolicies: read<(project?: Id | null) => Row<'insurance_policies'>[]>(),
  ...records('insurance_policies', { save: 'saveInsurancePolicy', remove: 'deleteInsurancePolicy' }),
  ...records('project_bonds', {
    list: 'listProjectBonds',
    save: 'saveProjectBond',
    remove: 'deleteProjectBond',
    by: 'project_id',
    order: '-effective_date',
  }),
};
