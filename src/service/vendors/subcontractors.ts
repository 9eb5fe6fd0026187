import type { Handlers } from '../../contract/operation.ts';
import type { vendors } from '../../contract/vendors.ts';
import { rows } from '../core/database.ts';

export const subcontractors: Handlers<typeof vendors, 'getSubcontractors'> = {
  getSubcontractors: project =>
    rows(
      `select s.*, v.name as vendor_name, v.cor_certified from subcontractors s left join vendors v on v.id = s.vendor_id
       where s.project_id = ? order by s.id`,
      project,
    ),
};
