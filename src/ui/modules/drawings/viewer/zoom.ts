export interface Size {
  width: number;
  height: number;
}

/** Canvas limits. Above them the browser shows a blank canvas or crashes the window. */
const MOST_PIXELS = 32_000_000;
const LONGEST_SIDE = 16_384;
const FIT_PADDING = 12;

/** From 5 % to 800 %. */
export const limitZoom = (zoom: number): number => Math.min(8, Math.max(0.05, zoom));
/** The same, in whole percents. */
export const clampZoom = (zoom: number): number => limitZoom(Math.round(zoom * 100) / 100);

export function fitZoom(page: Size, area: Size): number {
  const room = (length: number) => Math.max(100, length - FIT_PADDING);
  // Rounded down: a percent more would bring scroll bars to a page that is meant to fit.
  return clampZoom(Math.floor(100 * Math.min(room(area.width) / page.width, room(area.height) / page.height)) / 100);
}

/** The size in layout pixels of a page, given in PDF points. */
export const displaySize = ({ width, height }: Size, zoom: number): Size => ({
  width: Math.round(width * zoom),
  height: Math.round(height * zoom),
});

/** The pixels of a canvas that is shown at `display`: `ratio` to a layout pixel, or as many as a canvas can hold. */
export function canvasSize(display: Size, ratio: number): Size {
  const { width, height } = display;
  const scale = Math.min(ratio, Math.sqrt(MOST_PIXELS / (width * height)), LONGEST_SIDE / Math.max(width, height));
  return { width: Math.max(1, Math.floor(width * scale)), height: Math.max(1, Math.floor(height * scale)) };
}
