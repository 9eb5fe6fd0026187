import { describe, expect, test } from 'vitest';
import type { LengthUnit, ObjectKind, ObjectMeta } from '../../../../../contract/tile.ts';
import { buildViewMatrix, fitCamera, makeCamera, worldFromScreen, zoomAt } from './camera.ts';
import { DEFAULT_CONDITIONS } from './conditions.ts';
import type { Point } from './geometry.ts';
import { History } from './history.ts';
import { hitObjectBody } from './hit-test.ts';
import type { TakeoffObject } from './kinds.ts';
import { chooseLOD, tileWorldRect, visibleTiles } from './levels.ts';
import { dimensionLabel, getMeasurementLabel, summariseByCondition } from './measurements.ts';
import { SCALE_PRESETS } from './scales.ts';
import { computeSnap, DEFAULT_SNAP, type SnapSettings } from './snap.ts';
import { type Tool, ToolController, type ToolHost } from './tools.ts';

/** "0,0 10,5" as points. */
const pointsOf = (text: string): Point[] =>
  (text.match(/\S+/g) ?? []).map(pair => ({ x: Number(pair.split(',')[0]), y: Number(pair.split(',')[1]) }));
const textOf = (points: readonly Point[]) => points.map(({ x, y }) => `${+x.toFixed(1)},${+y.toFixed(1)}`).join(' ');
const object = (kind: ObjectKind, points: string, meta: ObjectMeta = {}, id = 1): TakeoffObject => ({
  id,
  pageId: 1,
  kind,
  points: pointsOf(points),
  meta,
});

const SQUARE = '0,0 180,0 180,180 0,180';
const QUARTER_INCH = { upf: 18, unit: 'ft' } as const;

describe('measurements', () => {
  test.each<[ObjectKind, string, ObjectMeta, LengthUnit, string, string]>([
    ['linear', '0,0 180,0 180,180', {}, 'ft', '20.00 ft', '360 px'],
    ['linear', '0,0 360,0', { wasteFactor: 10 }, 'ft', '20.00 ft  →  22.00 ft (+10%)', '360 px'],
    ['linear', '0,0 360,0', {}, 'm', '6.10 m', '360 px'],
    ['linear', '0,0 18.09,0', {}, 'ft', '1.01 ft', '18 px'],
    ['area', SQUARE, { wasteFactor: 7.5 }, 'ft', '100.0 sf  →  107.5 sf (+7.5%)', '32400 px²'],
    ['area', '0,180 180,180 180,0 0,0', {}, 'm', '9.3 m²', '32400 px²'],
    ['volume', SQUARE, { depth: 0.5, depthUnit: 'ft', wasteFactor: 5 }, 'm', '1.85 cy', '32400 px² × 0.5ft'],
    ['volume', SQUARE, { depth: 6, depthUnit: 'in' }, 'ft', '1.85 cy', '32400 px² × 6in'],
    ['volume', SQUARE, { depth: 0.5 }, 'm', '6.08 cy', '32400 px² × 0.5m'],
    ['volume', SQUARE, {}, 'ft', '32400 px² × 0ft', '32400 px² × 0ft'],
    ['count', '0,0 1,1 2,2', { wasteFactor: 10 }, 'ft', '3 ea', '3 ea'],
  ])('%s %s %j in %s', (kind, points, meta, unit, calibrated, uncalibrated) => {
    const labels = [QUARTER_INCH, null].map(scale => getMeasurementLabel(object(kind, points, meta), scale, unit));
    expect(labels).toEqual([calibrated, uncalibrated]);
  });

  test('labels on the drawing carry no waste', () => {
    const wall = object('linear', '0,0 18,0 36,0 54,0', { wasteFactor: 10 });
    expect(dimensionLabel(wall, 18, 'ft')).toEqual({ text: '3.00 ft', anchor: { x: 27, y: 0 } });
    expect(dimensionLabel(object('rect', '216,144 0,0'), 18, 'ft')?.text).toBe('12.00×8.00 ft');
  });

  test('a condition totals its objects in the display unit, without annotations', () => {
    const under = (conditionId: string, ...shapes: [ObjectKind, string][]) =>
      shapes.map(shape => object(...shape, { conditionId, depth: 0.5, depthUnit: 'ft' }));
    const objects = [
      ...under('cond-1', ['area', SQUARE], ['area', SQUARE], ['highlight', SQUARE]),
      ...under('cond-2', ['linear', '0,0 360,0'], ['rect', '0,0 90,90'], ['angle', '0,0 90,0 90,90']),
      ...under('cond-6', ['count', '0,0 1,1'], ['text', '5,5']),
      ...under('cond-8', ['volume', SQUARE], ['volume', SQUARE]),
    ];
    const labels = (scale: typeof QUARTER_INCH | null, unit: LengthUnit) =>
      summariseByCondition(objects, DEFAULT_CONDITIONS, scale, unit).map(row => row.qtyLabel);
    expect(labels(QUARTER_INCH, 'ft')).toEqual(['200.0 SF', '20.0 FT', '—', '—', '—', '2 EA', '—', '3.70 CY']);
    expect(labels(QUARTER_INCH, 'm')).toEqual(['18.6 m²', '6.10 m', '—', '—', '—', '2 EA', '—', '3.70 CY']);
    expect(labels(null, 'm')).toEqual(['2 areas', '1 segs', '—', '—', '—', '2 EA', '—', '2 vols']);
  });

  test('standard scales in points per foot', () => {
    const upf = Object.fromEntries(SCALE_PRESETS.map(preset => [preset.label, preset.upf]));
    expect(upf).toMatchObject({ '1" = 1\'': 72, '3/32" = 1\'': 6.75, '1" = 40\'': 1.8, '1:50': 17.28 });
  });
});

describe('camera and levels', () => {
  test('zooming is limited and keeps the point under the cursor', () => {
    const [cam, cursor] = [
      { zoom: 2, panX: 100, panY: 50 },
      { x: 300, y: 250 },
    ];
    expect([100, 0.001].map(wanted => zoomAt(cam, cursor, wanted).zoom)).toEqual([32, 0.02]);
    expect(worldFromScreen(cursor, zoomAt(cam, cursor, 100))).toEqual({ x: 100, y: 100 });
    expect([...buildViewMatrix(cam, { w: 800, h: 400 }, new Float32Array(16)).slice(12)]).toEqual([-0.75, 0.75, 0, 1]);
    expect(fitCamera({ w: 612, h: 792 }, { w: 1000, h: 800 })).toEqual({ zoom: 752 / 792, panX: expect.closeTo(209.4545), panY: 24 });
  });

  test.each([
    [1.5, -1, 1],
    [2.1, 0, 2],
    [1.8, 2, 2],
    [1.7, 2, 1],
    [0.2, 2, 0],
    [9, 7, 2],
  ])('zoom %d after level %d draws level %d', (zoom, previous, chosen) => {
    expect(chooseLOD([{ scale: 1 }, { scale: 2 }, { scale: 4 }], zoom, previous)).toBe(chosen);
  });

  test('tiles in view come centre first, and edge tiles are cut off', () => {
    const level = { scale: 2, tile_px: 512, cols: 4, rows: 1, page_px_w: 2000, page_px_h: 100 };
    const columns = (panX: number, buffer: number) =>
      visibleTiles(level, { zoom: 2, panX, panY: 0 }, { w: 512, h: 100 }, buffer).map(tile => tile.col);
    expect([columns(-512, 0), columns(-512, 1), columns(-513, 0), columns(512, 0)]).toEqual([[1], [1, 0, 2], [1, 2], []]);
    expect(tileWorldRect(level, { col: 3, row: 0 })).toEqual({ x: 768, y: 0, w: 232, h: 50 });
  });
});

test.each<[string, string, Partial<SnapSettings>, string | undefined]>([
  ['503,500', '', {}, 'endpoint 500,500'],
  ['507,500', '', {}, 'midpoint 510,500'],
  ['505,500', '', {}, 'endpoint 500,500'],
  ['511,551', '', { endpoint: false }, 'midpoint 510,550'],
  ['3,3', '0,0 100,0 100,100', {}, 'endpoint 0,0'],
  ['104,200', '0,0 100,0', {}, 'perp 100,200'],
  ['106,200', '0,0 100,0', {}, undefined],
  ['102,20', '0,0 100,0', {}, undefined],
  ['72,69.4', '0,0', {}, 'angle 70.7,70.7'],
  ['76.6,64.3', '0,0', {}, undefined],
  ['810,500', '', {}, undefined],
  ['14.9,15', '', { grid: true }, 'grid 10,20'],
])('snap at %s while drawing "%s" with %j', (raw, drawn, settings, expected) => {
  const objects = [object('area', '500,500 520,500 520,600'), object('count', '800,500 820,500')];
  const context = { cam: makeCamera(), objects, currentPts: pointsOf(drawn), settings: { ...DEFAULT_SNAP, ...settings } };
  const snap = computeSnap(pointsOf(raw)[0]!, context);
  expect(snap && `${snap.type} ${textOf([snap.point])}`).toBe(expected);
});

test.each<[ObjectKind, string, string, boolean]>([
  ['area', SQUARE, '90,90', true],
  ['area', SQUARE, '-7,90', true],
  ['area', SQUARE, '-8,90', false],
  ['linear', SQUARE, '90,90', false],
  ['highlight', SQUARE, '-1,90', false],
  ['rect', '180,180 0,0', '0,90', true],
  ['rect', '180,180 0,0', '-1,90', false],
  ['count', '0,0 100,0', '108,0', true],
  ['count', '0,0 100,0', '50,0', false],
])('at zoom 2, a %s %s is hit at %s: %s', (kind, points, place, isHit) => {
  expect(hitObjectBody(pointsOf(place)[0]!, { ...makeCamera(), zoom: 2 }, [object(kind, points)]) !== undefined).toBe(isHit);
});

test('the history keeps 50 states, and a change ends the redo branch', () => {
  const history = new History(0);
  for (let state = 1; state <= 60; state++) history.push(state);
  const undone = Array.from({ length: 50 }, history.undo);
  expect([undone[0], undone[48], undone[49]]).toEqual([59, 11, undefined]);
  history.push(99);
  expect([history.canRedo(), history.undo()]).toEqual([false, 11]);
});

describe('tools', () => {
  /** Plays steps such as "click 0,0" and returns the calls that the tools made to their engine. */
  function play(tool: Tool, steps: string) {
    const calls: string[] = [];
    const host: ToolHost = {
      shownObjects: [
        object('linear', '0,0 100,0', {}, 1),
        object('area', '200,0 300,0 300,100', {}, 2),
        object('linear', '0,0 0,-100', {}, 3),
        object('count', '600,0 610,0', {}, 4),
      ],
      cam: makeCamera(),
      lockedIds: new Set([2]),
      selectedId: null,
      setSelected(id) {
        Object.assign(host, { selectedId: id });
        calls.push(`select ${id}`);
      },
      patchObjectLocal() {},
      commitObjectChange: ({ id }, points) => calls.push(`change ${id} ${textOf(points)}`),
      commitNewObject: async ({ kind, points }) => void calls.push(`${kind} ${textOf(points)}`),
      keepCancelled() {},
      commitCountPoint: point => calls.push(`count ${textOf([point])}`),
      saveCalibration: ({ unitsPerFoot }) => calls.push(`scale ${unitsPerFoot.toFixed(3)}`),
    };
    const tools = new ToolController(host);
    tools.setTool(tool);
    for (const step of steps.split('; ')) {
      const [action, ...places] = step.split(' ');
      const cursors = pointsOf(places.join(' ')).map(point => ({ screen: point, raw: point, snapped: point }));
      const press = (cursor: (typeof cursors)[number], count: number, path: typeof cursors = []) => {
        tools.onDown(cursor, count);
        for (const next of path) tools.onMove(next);
        tools.onUp();
      };
      if (action === 'click') for (const cursor of cursors) press(cursor, 1);
      if (action === 'drag') press(cursors[0]!, 1, cursors.slice(1));
      if (action === 'double') for (const count of [1, 2]) press(cursors[0]!, count);
      if (action === 'double' || action === 'enter') tools.finishCurrent();
      if (action === 'escape') tools.cancelCurrent();
      if (action === 'back') tools.takeBackPoint();
    }
    return { tools, calls };
  }

  test.each<[Tool, string, string]>([
    ['linear', 'click 0,0 50,0; double 50,50', 'linear 0,0 50,0 50,50'],
    ['linear', 'double 0,0', ''],
    ['linear', 'click 0,0 9,9; escape; click 5,5 50,5; enter', 'linear 5,5 50,5'],
    ['area', 'click 0,0 50,0; enter; click 50,50; enter', 'area 0,0 50,0 50,50'],
    ['area', 'click 0,0 50,0 99,99; back; click 50,50; enter', 'area 0,0 50,0 50,50'],
    ['count', 'double 5,5; click 9,9', 'count 5,5; count 9,9'],
    ['angle', 'double 9,0; click 0,0 0,9', 'angle 9,0 0,0 0,9'],
    ['rect', 'drag 0,0 0.5,0.5; drag 50,50 50,0', 'rect 50,50 50,0'],
    ['highlight', 'drag 50,50 0,0', 'highlight 0,0 50,0 50,50 0,50'],
    ['select', 'drag 95,5 96,5', 'select 1'],
    ['select', 'drag 100,0 150,0 100,0', 'select 1'],
    ['select', 'drag 95,5 120,0 150,9', 'select 1; change 1 0,0 150,9'],
    ['select', 'drag 50,5 60,25', 'select 1; change 1 10,20 110,20'],
    ['select', 'drag 200,0 250,250', 'select 2'],
    ['select', 'drag 0,0 -30,0', 'select 3; change 3 -30,0 0,-100'],
    ['select', 'click 50,5; drag 0,0 -30,0', 'select 1; select 1; change 1 -30,0 100,0'],
    ['select', 'drag 610,0 610,50', 'select 4; change 4 600,0 610,50'],
    ['select', 'drag 400,200 -50,-50', 'select null; select 1'],
  ])('%s: %s', (tool, steps, expected) => {
    expect(play(tool, steps).calls.join('; ')).toBe(expected);
  });

  test.each([
    ['', 3],
    ['; escape', 0],
    ['; click 5,5', 1],
  ])('a refused outline is in progress again, unless the user went on with "%s"', async (next, count) => {
    const { tools } = play('area', `click 0,0 50,0 50,50; enter${next}`);
    await Promise.resolve();
    expect(tools.currentPts).toHaveLength(count);
  });

  test('a footprint waits for its depth through further presses and a refused save, but not past its page', async () => {
    const { tools, calls } = play('volume', 'click 0,0 50,0 99,99; enter; back; double 50,50; click 1,1 20,1 20,20; enter');
    await tools.resolveVolumeDepth(2, 'ft');
    expect([calls, tools.pending?.asks]).toEqual([['volume 0,0 50,0 50,50'], 'depth']);
    tools.reset();
    await tools.resolveVolumeDepth(2, 'ft');
    expect(calls).toHaveLength(1);
  });

  test('calibration keeps its points until the length is usable', () => {
    const { tools, calls } = play('calibrate', 'click 0,0 180,0 999,0');
    expect(tools.resolveCalibration(-5)).toEqual({ ok: false, reason: 'invalid-length' });
    expect(tools.resolveCalibration(3, 'yd' as LengthUnit)).toEqual({ ok: false, reason: 'invalid-unit' });
    expect([tools.resolveCalibration(3, 'm'), calls, tools.isDrawing]).toEqual([{ ok: true }, ['scale 18.288'], false]);
    expect(play('calibrate', 'click 5,5 5,5').tools.resolveCalibration(3)).toEqual({ ok: false, reason: 'zero-length' });
  });
});
