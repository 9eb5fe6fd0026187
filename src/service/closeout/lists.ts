import type { closeout } from '../../contract/closeout.ts';
import type { Handlers } from '../../contract/operation.ts';
import { rows } from '../core/database.ts';

/** Lists joined with the name of each row's parent; the name is empty if the parent was deleted. */
export const closeoutLists: Handlers<typeof closeout, 'getRegulatoryInspections' | 'getWarrantyClaims'> = {
  getRegulatoryInspections: project =>
    rows(
      `select i.*, p.permit_number from regulatory_inspections i left join permits p on p.id = i.permit_id
       where i.project_id = ? order by i.date desc`,
      project,
    ),
  getWarrantyClaims: project =>
    rows(
      `select c.*, w.item_name from warranty_claims c left join warranties w on w.id = c.warranty_id
       where c.project_id = ? order by c.date desc`,
      project,
    ),
};
