import { read, write } from './operation.ts';

export interface TakeoffObject {
  id: number;
  pageId: number;
  kind: string;
  conditionId: number | string | null;
  layerId: number | string | null;
  points: unknown[];
  meta: Record<string, unknown>;
}

export interface Calibration {
  unitsPerFoot: number;
  unitSystem: string;
  points: unknown[];
  knownLength: number;
}

/** On-screen takeoff of one drawing project, drawn from tiles. */
export const tile = {
  pickPdf: read.quiet<() => string | null>({ later: true }),
  pickSaveTkdraw: read.quiet<(defaultName?: string) => string | null>({ later: true }),
  pickOpenTkdraw: read.quiet<() => string | null>({ later: true }),
  createProject: write<(project: { pdfPath: string; projectPath: string; name: string; dpiHigh?: number }) => unknown>({ later: true }),
  openProject: read<(path: string) => unknown>({ later: true }),
  closeProject: read<() => true>({ later: true }),
  getActiveProject: read.quiet<() => unknown>({ later: true }),
  listRecents: read.quiet<() => unknown>({ later: true }),
  forgetRecent: read<(path: string) => true>({ later: true }),
  getQualityPresets: read.quiet<() => { presets: unknown; default: unknown }>({ later: true }),
  listPages: read.quiet<() => unknown[]>({ later: true }),
  getPageMeta: read.quiet<(page: number) => unknown>({ channel: 'tile:page-meta', later: true }),
  renamePage: write<(page: number, name: string) => true>({ later: true }),
  listObjects: read.quiet<(page: number) => TakeoffObject[]>({ later: true }),
  insertObject: write.quiet<(object: Omit<TakeoffObject, 'id'>) => number>({ later: true }),
  updateObject: write<(id: number, changes: Partial<TakeoffObject>) => true>({ later: true }),
  deleteObject: write<(id: number) => true>({ later: true }),
  calibrate: write<(page: number, calibration: Calibration) => true>({ later: true }),
  getCalibration: read.quiet<(page: number) => unknown>({ later: true }),
  getLogPath: read.quiet<() => string | null>({ later: true }),
};
