/*
 * Declares drawing sets, their sheets, the published revisions, and the markups and pins placed on
 * sheets. Rows have text keys and point at each other through plain id columns without declared
 * references, so SQLite neither checks these links nor removes children along with their parent.
 * Only sets and versions carry a project_id and count as project tables. Sheets are reached
 * through set_id, markups and pins through sheet_id.
 */
import { integer, real, table, text } from '../columns.ts';

/**
 * A project can publish a sheet number and revision once: a second row for sheet A-101 with
 * revision 0 is refused. Pin positions have to lie from 0 to 1, both included, so 0.5 is accepted
 * and 120 is not. Most creation times here have no default, and an insert that leaves out a
 * required one fails.
 */
export const drawings = {
  drawing_sets: table(
    {
      id: text().key(),
      project_id: text().required(),
      name: text().required(),
      uploaded_by: text('local').required(),
      uploaded_at: text().required(),
      original_path: text().required(),
      sheet_count: integer(0).required(),
      total_bytes: integer(0).required(),
      status: text('ready').required(),
      is_current: integer(1).required(),
      notes: text(),
      created_at: text().required(),
      updated_at: text().required(),
      deleted_at: text(),
    },
    { closed: true, indexes: [{ name: 'idx_drawing_sets_project', on: 'project_id, is_current' }] },
  ),
  drawing_sheets: table(
    {
      id: text().key(),
      set_id: text().required(),
      sheet_number: text().required(),
      sheet_title: text(),
      discipline: text('Other'),
      revision: text('0').required(),
      page_index: integer().required(),
      pdf_path: text().required(),
      thumb_path: text(),
      width_pt: real(),
      height_pt: real(),
      is_current: integer(1).required(),
      superseded_by: text(),
      created_at: text().required(),
      updated_at: text().required(),
    },
    {
      closed: true,
      indexes: [
        { name: 'idx_drawing_sheets_set', on: 'set_id, sheet_number' },
        { name: 'idx_drawing_sheets_current', on: 'set_id, is_current' },
      ],
    },
  ),
  drawing_versions: table(
    {
      id: text().key(),
      project_id: text().required(),
      sheet_number: text().required(),
      revision: text().required(),
      sheet_id: text().required(),
      published_at: text().required(),
      published_by: text('local').required(),
    },
    {
      closed: true,
      unique: ['project_id', 'sheet_number', 'revision'],
      indexes: [{ name: 'idx_drawing_versions_lookup', on: 'project_id, sheet_number' }],
    },
  ),
  drawing_markups: table(
    {
      id: text().key(),
      sheet_id: text().required(),
      user_id: text('local').required(),
      shape_json: text().required(),
      layer: text('default').required(),
      comment: text(),
      created_at: text().required(),
      updated_at: text().required(),
      deleted_at: text(),
    },
    { closed: true, indexes: [{ name: 'idx_drawing_markups_sheet', on: 'sheet_id, deleted_at' }] },
  ),
  drawing_pins: table(
    {
      id: text().key(),
      sheet_id: text().required(),
      deficiency_id: text().required(),
      x: real().required(),
      y: real().required(),
      created_by: text('local').required(),
      created_at: text().required(),
      resolved_at: text(),
      /** Counted from 1; a pin without one shows on every page. */
      page: integer(),
    },
    {
      closed: true,
      checks: ['x between 0 and 1', 'y between 0 and 1'],
      indexes: [
        { name: 'idx_drawing_pins_sheet', on: 'sheet_id' },
        { name: 'idx_drawing_pins_deficiency', on: 'deficiency_id' },
      ],
    },
  ),
};
