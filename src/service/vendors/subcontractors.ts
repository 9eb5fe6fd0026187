import type { Handlers } from '../../contract/operation.ts';
import type { vendors } from '../../contract/vendors.ts';
import { rows } from '../core/database.ts';

export const subcontractors: Handlers<typeof vendors, 'getSubcontractors'> = {
  /** The register keeps a name and no link: its vendor is the one that is called so. */
  getSubcontractors: project =>
    rows(
      `select s.*, v.name as vendor_name,
         coalesce(v.cor_certified, (select max(cor_certified) from vendors where lower(trim(name)) = lower(trim(s.company_name)))) as cor_certified
       from subcontractors s left join vendors v on v.id = s.vendor_id
       where s.project_id = ? order by s.id`,
      project,
    ),
};
