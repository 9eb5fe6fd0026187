import type { Point } from './geometry.ts';

/** screen = world × zoom + pan, in layout pixels. */
export interface Camera {
  zoom: number;
  panX: number;
  panY: number;
}

export interface Size {
  w: number;
  h: number;
}

const ZOOM_MIN = 0.02;
const ZOOM_MAX = 32;
export const FIT_MARGIN = 24;

export const makeCamera = (): Camera => ({ zoom: 1, panX: 0, panY: 0 });

export const worldFromScreen = ({ x, y }: Point, { zoom, panX, panY }: Camera): Point => ({ x: (x - panX) / zoom, y: (y - panY) / zoom });
export const screenFromWorld = ({ x, y }: Point, { zoom, panX, panY }: Camera): Point => ({ x: x * zoom + panX, y: y * zoom + panY });

/** A distance in screen pixels as one in PDF points, so that tolerances keep their size on the screen. */
export const worldDistance = (pixels: number, { zoom }: Camera): number => pixels / Math.max(zoom, 0.0001);

/** The world point under the cursor stays there. */
export function zoomAt(cam: Camera, cursor: Point, wanted: number): Camera {
  const zoom = Math.min(ZOOM_MAX, Math.max(ZOOM_MIN, wanted));
  const { x, y } = worldFromScreen(cursor, cam);
  return { zoom, panX: cursor.x - x * zoom, panY: cursor.y - y * zoom };
}

export const panBy = ({ zoom, panX, panY }: Camera, dx: number, dy: number): Camera => ({ zoom, panX: panX + dx, panY: panY + dy });

const fitZoom = (page: number, viewport: number) => Math.max(1, viewport - 2 * FIT_MARGIN) / page;

/** Centred sideways and pinned to the top, so that the tops of all pages lie in one place. */
export function fitCamera(page: Size, viewport: Size): Camera {
  const zoom = Math.min(fitZoom(page.w, viewport.w), fitZoom(page.h, viewport.h));
  return { zoom, panX: (viewport.w - page.w * zoom) / 2, panY: FIT_MARGIN };
}

export const fitCameraWidth = (page: Size, viewport: Size): Camera => ({
  zoom: fitZoom(page.w, viewport.w),
  panX: FIT_MARGIN,
  panY: FIT_MARGIN,
});
export const fitCameraHeight = (page: Size, viewport: Size): Camera => ({
  zoom: fitZoom(page.h, viewport.h),
  panX: FIT_MARGIN,
  panY: FIT_MARGIN,
});

/** Fills `matrix` (4 × 4, column-major) so that it takes a world point to clip space. */
export function buildViewMatrix({ zoom, panX, panY }: Camera, { w, h }: Size, matrix: Float32Array): Float32Array {
  matrix.fill(0);
  matrix[0] = (2 * zoom) / w;
  matrix[5] = (-2 * zoom) / h;
  matrix[10] = 1;
  matrix[12] = (2 * panX) / w - 1;
  matrix[13] = 1 - (2 * panY) / h;
  matrix[15] = 1;
  return matrix;
}
