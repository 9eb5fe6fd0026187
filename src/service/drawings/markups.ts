import { randomUUID } from 'node:crypto';
import type { drawings } from '../../contract/drawings.ts';
import type { Handlers } from '../../contract/operation.ts';
import { rows, run } from '../core/database.ts';
import { insertRow } from '../core/writer.ts';

const timestamp = () => new Date().toISOString();

/** What is drawn on a sheet: markups and deficiency pins. */
export const markups: Handlers<typeof drawings> = {
  saveMarkup(sheet, shape, markupId) {
    const shape_json = typeof shape === 'string' ? shape : JSON.stringify(shape);
    const now = timestamp();
    if (markupId) {
      run('update drawing_markups set shape_json = ?, updated_at = ? where id = ? and deleted_at is null', shape_json, now, markupId);
      return { markupId };
    }
    const id = randomUUID();
    insertRow('drawing_markups', { id, sheet_id: sheet, shape_json, created_at: now, updated_at: now });
    return { markupId: id };
  },

  deleteMarkup(id) {
    run('update drawing_markups set deleted_at = @now, updated_at = @now where id = @id', { id, now: timestamp() });
    return { ok: true };
  },

  listMarkups: (sheet, filter) =>
    rows(
      `select * from drawing_markups
       where sheet_id = @sheet and deleted_at is null and (@layer = '' or layer = @layer) and (@user = '' or user_id = @user)
       order by created_at, rowid`,
      { sheet, layer: filter?.layer ?? '', user: filter?.userId ?? '' },
    ),

  pinDeficiency(sheet, x, y, deficiency, page) {
    const id = randomUUID();
    insertRow('drawing_pins', { id, sheet_id: sheet, deficiency_id: String(deficiency ?? ''), x, y, page, created_at: timestamp() });
    return { pinId: id };
  },

  // Older pins hold a description in place of the id, and SQLite would read "12 cracked tiles" as 12.
  listPins: sheet =>
    rows(
      `select pin.*, item.description as deficiency_desc, item.status as deficiency_status
       from drawing_pins pin
       left join deficiency_items item on pin.deficiency_id not glob '*[^0-9]*' and item.id = cast(pin.deficiency_id as integer)
       where pin.sheet_id = ? and pin.resolved_at is null`,
      sheet,
    ),

  resolvePin(id) {
    run('update drawing_pins set resolved_at = ? where id = ?', timestamp(), id);
    return { ok: true };
  },

  deletePin(id) {
    run('delete from drawing_pins where id = ?', id);
    return { ok: true };
  },
};
