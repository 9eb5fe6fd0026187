import { readFileSync, writeFileSync } from 'node:fs';
import type { Bounds, Geometry } from '../platform/desktop.ts';

const MIN_WIN_W = 640;
const MIN_WIN_H = 480;
const DEFAULT_WIN_W = 1600;
const DEFAULT_WIN_H = 950;
const DEFAULT_WIN_FILL = 0.92;
/** This much of a window must lie on a screen for it to be grasped there. */
const GRASP = 40;

const atLeast = (least: number, value: number) => Math.max(least, Math.round(value));

export function defaultWindowSize({ width, height }: Bounds): { width: number; height: number } {
  return {
    width: atLeast(MIN_WIN_W, Math.min(DEFAULT_WIN_W, width * DEFAULT_WIN_FILL)),
    height: atLeast(MIN_WIN_H, Math.min(DEFAULT_WIN_H, height * DEFAULT_WIN_FILL)),
  };
}

const centred = ({ width, height }: { width: number; height: number }, area: Bounds): Bounds => ({
  x: area.x + Math.max(0, Math.round((area.width - width) / 2)),
  y: area.y + Math.max(0, Math.round((area.height - height) / 2)),
  width,
  height,
});

/** The screen that shows most of a rectangle, else the nearest. */
function bestMatch(at: Bounds, areas: Bounds[]): Bounds {
  const overlap = (start: number, size: number, areaStart: number, areaSize: number) =>
    Math.min(start + size, areaStart + areaSize) - Math.max(start, areaStart);
  const shown = (area: Bounds) => {
    const [across, down] = [overlap(at.x, at.width, area.x, area.width), overlap(at.y, at.height, area.y, area.height)];
    return across > 0 && down > 0 ? across * down : Math.min(across, 0) + Math.min(down, 0);
  };
  return areas.reduce((best, area) => (shown(area) > shown(best) ? area : best));
}

/** Where the main window opens: where it was, as long as the screens of today still show it there; the first is the main screen. */
export function placeFor(saved: Partial<Bounds & { isMaximized: boolean }> | undefined, areas: Bounds[]): Geometry {
  const [primary] = areas as [Bounds];
  if (!Number.isFinite(saved?.width) || !Number.isFinite(saved?.height)) {
    return { bounds: centred(defaultWindowSize(primary), primary), maximized: false };
  }
  const { isMaximized, ...bounds } = saved as Bounds & { isMaximized?: boolean };
  const hasPlace = Number.isFinite(bounds.x) && Number.isFinite(bounds.y);
  const [x, y] = [Math.round(bounds.x), Math.round(bounds.y)];
  const area = hasPlace ? bestMatch({ x, y, width: 100, height: 100 }, areas) : primary;
  const size = {
    width: Math.min(area.width, atLeast(MIN_WIN_W, bounds.width)),
    height: Math.min(area.height, atLeast(MIN_WIN_H, bounds.height)),
  };
  const reachable = areas.some(
    on => x < on.x + on.width - GRASP && x + size.width > on.x + GRASP && y >= on.y - 8 && y < on.y + on.height - GRASP,
  );
  return { bounds: hasPlace && reachable ? { x, y, ...size } : centred(size, area), maximized: isMaximized === true };
}

export function loadWindowState(file: string, areas: Bounds[]): Geometry {
  try {
    return placeFor(JSON.parse(readFileSync(file, 'utf8')), areas);
  } catch {
    return placeFor(undefined, areas);
  }
}

export function saveWindowState(file: string, { bounds, maximized }: Geometry): void {
  try {
    const { x, y, width, height } = bounds;
    writeFileSync(file, JSON.stringify({ x, y, width, height, isMaximized: maximized }));
  } catch (error) {
    console.warn('[window-state] save failed:', error);
  }
}
