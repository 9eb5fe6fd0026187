import type { Row } from '../schema/tables.ts';
import { type Id, read, write } from './operation.ts';

/** Coordinates are fractions of the page, from its top left corner. */
export type MarkupShape = {
  /** Counted from 1; a shape without one shows on every page. */
  page?: number;
} & (
  | { type: 'rect'; x: number; y: number; w: number; h: number; color?: string }
  | { type: 'path'; pts: [x: number, y: number][]; color?: string }
  /** `fs` is the font size as a fraction of the page's height. */
  | { type: 'text'; x: number; y: number; text?: string; color?: string; fs?: number }
  | { type: 'comment'; x: number; y: number; text?: string; timestamp?: number }
);

export type Pin = Row<'drawing_pins'> & { deficiency_desc: string | null; deficiency_status: string | null };

export type Upload = { ok: true; setId: string; sheetCount: number; pageCount: number } | { ok: false; error: string };

/** The drawing register: uploaded PDF files with their markups and deficiency pins. */
export const drawings = {
  listSets: read<(project: Id | string) => Row<'drawing_sets'>[]>(),
  listSheets: read<(set: string, options?: { currentOnly?: boolean; search?: string; discipline?: string }) => Row<'drawing_sheets'>[]>(),
  uploadSet: write.bare<(project: Id | string, path: string) => Upload>(),
  updateSheetNumber: write<(sheet: string, number: string, title: string | null, discipline: string | null) => { ok: true }>(),
  publishCurrent: write<(project: Id | string, sheets: string[]) => { promoted: string[]; superseded: string[] }>(),
  saveMarkup: write<(sheet: string, shape: MarkupShape | string, markup?: string) => { markupId: string }>(),
  deleteMarkup: write<(markup: string) => { ok: true }>(),
  listMarkups: read<(sheet: string, filter?: { layer?: string; userId?: string }) => Row<'drawing_markups'>[]>(),
  pinDeficiency: write<(sheet: string, x: number, y: number, deficiency: Id | string, page?: number) => { pinId: string }>(),
  listPins: read<(sheet: string) => Pin[]>(),
  deletePin: write<(pin: string) => { ok: true }>(),
  deleteSet: write<(set: string) => { ok: true; deletedSet: string }>(),

  // No screen calls these.
  getSheet: read<(sheet: string) => Row<'drawing_sheets'> | undefined>(),
  getSheetPdf: read<(sheet: string) => Uint8Array | null>(),
  resolvePin: write<(pin: string) => { ok: true }>(),
};
