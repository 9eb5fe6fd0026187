import type { Notices } from '../contract/notices.ts';
import type { Handlers } from '../contract/operation.ts';
import type { ObjectMeta, PointPair, StoredObject, tile } from '../contract/tile.ts';
import { safeJsonParse } from '../rules/values/values.ts';
import { caller } from '../service/core/caller.ts';
import { desktop } from '../service/core/desktop.ts';
import { assertSafePath, pickedFile, rememberChosen } from '../service/files/paths.ts';
import { DEFAULT_DPI_HIGH, importPdf, QUALITY_PRESETS } from './import.ts';
import { tileLog } from './log.ts';
import { activeStore, closeActive, getActive, openProject, othersHaveWritten } from './projects.ts';
import { forgetRecent, listRecents } from './recents.ts';
import type { ObjectRow } from './store.ts';

const PROJECT_FILTERS = [{ name: 'TkDraw Project', extensions: ['tkdraw'] }];

function chosen(path: string | null | undefined): string | null {
  if (path) rememberChosen([path]);
  return path ?? null;
}

/** A recent project was chosen once, if in an earlier session, so it may lie on any drive. */
const projectFolder = (path: string) => assertSafePath(path, ...listRecents().map(recent => recent.path));

/**
 * The main window and the pop-outs show the same project: each must see what the others did. Other computers write without a notice, so
 * the window that measures is told about theirs.
 */
function changed<Result>(change: Notices['tile:changed'], result: Result): Result {
  const isForAll = change === 'project' || othersHaveWritten();
  for (const window of desktop().windows()) {
    if (isForAll || window.id !== caller().window?.id) window.notify('tile:changed', change);
  }
  return result;
}

const jsonOrNull = (value: unknown) => (value ? JSON.stringify(value) : null);

const objectColumns = ({ points, meta, conditionId, layerId }: Partial<StoredObject>) => ({
  pointsJson: jsonOrNull(points),
  metaJson: jsonOrNull(meta),
  conditionId: conditionId ?? null,
  layerId: layerId ?? null,
});

function decodeObject(row: ObjectRow): StoredObject {
  const points = safeJsonParse<PointPair[]>(row.points_json);
  return {
    id: row.id,
    pageId: row.page_id,
    kind: row.kind,
    conditionId: row.condition_id,
    layerId: row.layer_id,
    points: Array.isArray(points) ? points : [],
    meta: safeJsonParse<ObjectMeta>(row.meta_json, {}),
  };
}

/** Two points can lie on one spot: each of `taken` takes away one. */
function without(points: readonly PointPair[], taken: readonly PointPair[]): PointPair[] {
  const left = new Map<string, number>();
  for (const point of taken) left.set(String(point), (left.get(String(point)) ?? 0) + 1);
  return points.filter(point => {
    const count = left.get(String(point)) ?? 0;
    left.set(String(point), count - 1);
    return count <= 0;
  });
}

export const tileHandlers: Required<Handlers<typeof tile>> = {
  async pickPdf() {
    const filters = [{ name: 'PDF', extensions: ['pdf'] }];
    return chosen((await desktop().chooseFiles({ title: 'Select PDF to import', filters }, caller().window))[0]);
  },
  async pickSaveTkdraw(defaultName) {
    const startPath = `${(defaultName || 'Untitled').replace(/\.pdf$/i, '')}.tkdraw`;
    const options = { title: 'Save TkDraw project as…', filters: PROJECT_FILTERS, startPath };
    return chosen(await desktop().choosePathToSave(options, caller().window));
  },
  pickOpenTkdraw: async () =>
    chosen(await desktop().chooseFolder({ title: 'Open TkDraw project', filters: PROJECT_FILTERS }, caller().window)),

  async createProject(request) {
    const { window } = caller();
    const pdfPath = pickedFile(request.pdfPath, 'Source PDF not found');
    const projectPath = projectFolder(request.projectPath);
    await importPdf({ ...request, pdfPath, projectPath }, progress => window?.notify('tile:ingest:event', progress));
    return changed('project', openProject(projectPath));
  },
  openProject: path => changed('project', openProject(projectFolder(path))),
  closeProject() {
    closeActive();
    return changed('project', true);
  },
  getActiveProject: getActive,
  listRecents,
  forgetRecent(path) {
    forgetRecent(path);
    return changed('project', true);
  },
  getQualityPresets: () => ({ presets: QUALITY_PRESETS, default: DEFAULT_DPI_HIGH }),
  getLogPath: () => tileLog().path,

  listPages: key => activeStore(key).listPages(),
  getPageMeta(key, pageId) {
    const store = activeStore(key);
    const page = store.getPage(pageId);
    if (!page) throw new Error('page not found');
    const pathsOf = (level: number) =>
      Object.fromEntries(store.listTilesForLevel(level).map(({ col, row, path }) => [`${col}:${row}`, path]));
    return { ...page, levels: store.listLevels(pageId).map(level => ({ ...level, tilePaths: pathsOf(level.id) })) };
  },
  renamePage(key, page, name) {
    activeStore(key).renamePage(page, name);
    return changed('project', true);
  },

  listObjects: (key, page) => activeStore(key).listObjects(page).map(decodeObject),
  insertObject: (key, object) =>
    changed('objects', activeStore(key).insertObject({ pageId: object.pageId, kind: object.kind, ...objectColumns(object) })),
  updateObject(key, id, patch) {
    if (!activeStore(key).updateObject(id, objectColumns(patch))) throw new Error('This measurement has been deleted');
    return changed('objects', true);
  },
  updateCount(key, id, before, after) {
    const store = activeStore(key);
    const change = store.inTransaction(() => {
      const row = store.getObject(id);
      if (!row) throw new Error('This measurement has been deleted');
      const stored = decodeObject(row).points;
      const wanted = without(before, after);
      // A point that another computer has moved or taken away is not there to be moved again.
      const gone = without(wanted, stored);
      const taken = without(wanted, gone);
      const added = without(after, before).filter((_, index) => !gone.includes(wanted[index]!));
      const points = without(stored, taken);
      // A moved point keeps its place, by which the window knows the selected one.
      const place = taken.length === 1 ? stored.findIndex(point => String(point) === String(taken[0])) : points.length;
      points.splice(place, 0, ...added);
      if (points.length > 0) store.updateObject(id, objectColumns({ points }));
      else store.deleteObject(id);
      return { points, taken, added };
    });
    return changed('objects', change);
  },
  deleteObject(key, id) {
    activeStore(key).deleteObject(id);
    return changed('objects', true);
  },
  calibrate(key, page, { unitsPerFoot, unitSystem, points, knownLength }) {
    const store = activeStore(key);
    if (!(Number.isFinite(unitsPerFoot) && unitsPerFoot > 0)) throw new Error('The scale must be a number above zero');
    store.upsertCalibration(page, unitsPerFoot, unitSystem || 'ft', jsonOrNull(points), knownLength ?? null);
    return changed('objects', true);
  },
  getCalibration: (key, page) => activeStore(key).getCalibration(page),
};
