import type { closeout } from '../../contract/closeout.ts';
import type { Handlers } from '../../contract/operation.ts';
import { inTransaction, value } from '../core/database.ts';
import { saving } from '../core/records.ts';

export const closeoutChecklist: Handlers<typeof closeout, 'saveCloseoutItem'> = {
  /** An item has one row, also when another computer has ticked it since the checklist was read. */
  saveCloseoutItem: item =>
    inTransaction(() => {
      const id =
        item.id ||
        value<number | null>(
          'select max(id) from closeout_checklist where project_id = @project_id and section_key = @section_key and item_label = @item_label',
          { project_id: item.project_id, section_key: item.section_key, item_label: item.item_label },
        );
      return saving('closeout_checklist')(id ? { ...item, id } : item);
    }),
};
