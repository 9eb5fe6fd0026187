import type { equipment } from '../../contract/equipment.ts';
import type { Handlers } from '../../contract/operation.ts';
import { rows } from '../core/database.ts';

export const equipmentAllocations: Handlers<typeof equipment, 'listEquipmentAllocations'> = {
  listEquipmentAllocations: of =>
    rows(
      `select * from equipment_allocations
       where (@project is null or project_id = @project) and (@equipment is null or equipment_id = @equipment)
       order by date desc, id desc`,
      { project: of?.project_id || null, equipment: of?.equipment_id || null },
    ),
};
