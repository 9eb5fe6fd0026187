import type { Row } from '../schema/tables.ts';
import { type Id, read, records, write } from './operation.ts';

export const equipment = {
  ...records('equipment', {
    list: 'getEquipment',
    save: 'saveEquipment',
    remove: 'deleteEquipment',
    by: 'assigned_project_id',
    order: 'name',
    all: {},
  }),
  ...records('equipment_pm', {
    list: 'getEquipmentPM',
    save: 'saveEquipmentPM',
    by: 'equipment_id',
    order: '-scheduled_date',
    all: {},
  }),
  ...records('equipment_dvir', {
    list: 'getDvir',
    save: 'saveDvir',
    by: 'equipment_id',
    order: '-inspection_date',
    all: { limit: 5000 },
  }),
  listEquipmentAllocations: read<(of?: { project_id?: Id | null; equipment_id?: Id | null }) => Row<'equipment_allocations'>[]>({
    channel: 'equipment-allocations:list',
  }),
  ...records('equipment_allocations', {
    save: 'saveEquipmentAllocation',
    remove: 'deleteEquipmentAllocation',
    channels: { save: 'equipment-allocations:save', remove: 'equipment-allocations:delete' },
  }),
  /**
   * Replaces the cost entry of a stored allocation and links the new one. Returns it, or null when the allocation posts nothing;
   * `isFree` tells that it was to post, but costs nothing.
   * `notesOnly`: the last save changed only texts, so that an entry posted before keeps all but its notes.
   */
  postEquipmentAllocation: write<(id: Id, notesOnly?: boolean) => { id: Id | null; isFree?: boolean }>({
    channel: 'equipment-allocations:post',
  }),

  // No screen calls these.
  ...records('equipment_pm', { remove: 'deleteEquipmentPM' }),
  ...records('equipment_dvir', { remove: 'deleteDvir' }),
};
