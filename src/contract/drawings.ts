import type { Row } from '../schema/tables.ts';
import { type Id, read, write } from './operation.ts';

export const drawings = {
  listSets: read<(project: Id | string) => Row<'drawing_sets'>[]>({ later: true }),
  listSheets: read<(set: string, options?: { currentOnly?: boolean; search?: string; discipline?: string }) => Row<'drawing_sheets'>[]>({
    later: true,
  }),
  getSheet: read<(sheet: string) => Row<'drawing_sheets'> | undefined>({ later: true }),
  getSheetPdf: read<(sheet: string) => Uint8Array | null>({ later: true }),
  uploadSet: write.bare<
    (
      project: Id | string,
      path: string,
    ) => { ok: true; setId: string; sheetCount: number; pageCount: number } | { ok: false; error: string }
  >({ later: true }),
  updateSheetNumber: write<(sheet: string, number: string, title: string, discipline: string) => { ok: true }>({ later: true }),
  publishCurrent: write<(project: Id | string, sheets: string[]) => { promoted: string[]; superseded: string[] }>({ later: true }),
  saveMarkup: write<(sheet: string, shape: unknown, markup?: string) => { markupId: string }>({ later: true }),
  deleteMarkup: write<(markup: string) => { ok: true }>({ later: true }),
  listMarkups: read<(sheet: string, filter?: { layer?: string; userId?: string }) => Row<'drawing_markups'>[]>({ later: true }),
  pinDeficiency: write<(sheet: string, x: number, y: number, deficiency: Id | string) => { pinId: string }>({ later: true }),
  listPins: read<(sheet: string) => unknown[]>({ later: true }),
  resolvePin: write<(pin: string) => { ok: true }>({ later: true }),
  deleteSet: write<(set: string) => { ok: true; deletedSet: string }>({ later: true }),
};
