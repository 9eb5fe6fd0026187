import { read, write } from './operation.ts';

export type LengthUnit = 'ft' | 'm' | 'in' | 'mm';
export type ObjectKind = 'linear' | 'area' | 'volume' | 'count' | 'rect' | 'highlight' | 'angle' | 'text';
/** PDF points from the page's top left corner, y downward. */
export type PointPair = [x: number, y: number];

export interface ObjectMeta {
  conditionId?: string;
  color?: string;
  trade?: string;
  /** In percent. */
  wasteFactor?: number;
  label?: string;
  depth?: number;
  depthUnit?: LengthUnit;
  text?: string;
  /** Of a text, in screen pixels. */
  size?: number;
}

export interface StoredObject {
  id: number;
  pageId: number;
  kind: ObjectKind;
  conditionId?: string | null;
  layerId?: string | null;
  points: PointPair[];
  meta: ObjectMeta;
}

export interface NewCalibration {
  /** PDF points per foot of the real world. */
  unitsPerFoot: number;
  unitSystem?: LengthUnit;
  points?: PointPair[];
  knownLength?: number;
}

export interface CalibrationRow {
  page_id: number;
  units_per_foot: number;
  unit_system: LengthUnit;
  calibration_pts: string | null;
  known_length: number | null;
  set_at: string;
}

export interface PageRow {
  id: number;
  project_id: number;
  page_index: number;
  /** As the page is shown: already rotated and cropped. */
  width_pt: number;
  height_pt: number;
  rotation: number;
  state: string;
  state_err: string | null;
  custom_name: string | null;
}

export interface LevelRow {
  id: number;
  page_id: number;
  /** 0 is the coarsest level of detail. */
  lod: number;
  /** Tile pixels per PDF point. */
  scale: number;
  tile_px: number;
  cols: number;
  rows: number;
  page_px_w: number;
  page_px_h: number;
}

export interface PageMeta extends PageRow {
  /** `tilePaths` is keyed by "column:row". */
  levels: (LevelRow & { tilePaths: Record<string, string> })[];
}

export interface TakeoffProject {
  path: string;
  name: string;
  pageCount: number;
  /** New at every opening. Page ids repeat from project to project, so every data call and tile address names its project by this. */
  key: string;
}

export interface RecentProject {
  path: string;
  name: string;
  lastOpened: number;
}

export interface CountChange {
  /** All that there are now. */
  points: PointPair[];
  /** What the change really took away and added. */
  taken: PointPair[];
  added: PointPair[];
}

export interface ImportRequest {
  pdfPath: string;
  projectPath: string;
  name?: string;
  dpiHigh?: number;
}

export interface ImportProgress {
  stage: 'copying' | 'rendering' | 'saving';
  /** Pages finished so far, of `pages`. */
  page: number;
  pages: number;
}

export interface QualityPreset {
  id: string;
  label: string;
  dpi: number;
}

/** On-screen takeoff of one drawing project, drawn from tiles. */
export const tile = {
  pickPdf: read.quiet<() => string | null>(),
  pickSaveTkdraw: read.quiet<(defaultName?: string) => string | null>(),
  pickOpenTkdraw: read.quiet<() => string | null>(),
  createProject: write<(request: ImportRequest) => TakeoffProject>(),
  openProject: read<(path: string) => TakeoffProject>(),
  closeProject: read<() => true>(),
  getActiveProject: read.quiet<() => TakeoffProject | null>(),
  listRecents: read.quiet<() => RecentProject[] | null>(),
  forgetRecent: read<(path: string) => true>(),
  getQualityPresets: read.quiet<() => { presets: QualityPreset[]; default: number }>(),

  listPages: read.quiet<(key: string) => PageRow[]>(),
  getPageMeta: read.quiet<(key: string, page: number) => PageMeta>({ channel: 'tile:page-meta' }),
  renamePage: write<(key: string, page: number, name: string) => true>(),
  listObjects: read<(key: string, page: number) => StoredObject[]>(),
  insertObject: write<(key: string, object: Pick<StoredObject, 'pageId' | 'kind'> & Partial<StoredObject>) => number>(),
  updateObject: write<(key: string, id: number, patch: Partial<Omit<StoredObject, 'id' | 'pageId' | 'kind'>>) => true>(),
  /**
   * Changes the points of a count from `before` to `after`. Those that another computer has counted, moved or deleted since stay so.
   * A count without any points is deleted.
   */
  updateCount: write<(key: string, id: number, before: PointPair[], after: PointPair[]) => CountChange>(),
  deleteObject: write<(key: string, id: number) => true>(),
  calibrate: write<(key: string, page: number, calibration: NewCalibration) => true>(),
  getCalibration: read<(key: string, page: number) => CalibrationRow | null>(),

  // No screen calls this.
  getLogPath: read.quiet<() => string | null>(),
};
