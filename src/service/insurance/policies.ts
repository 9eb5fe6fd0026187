import type { insurance } from '../../contract/insurance.ts';
import type { Handlers } from '../../contract/operation.ts';
import { rows } from '../core/database.ts';

export const insurancePolicies: Handlers<typeof insurance> = {
  listInsurancePolicies: project =>
    rows(
      'select * from insurance_policies where project_id is null or project_id = ? order by project_id is null, expiry_date, id',
      project || null,
    ),
};
