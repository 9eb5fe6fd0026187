import type { Size } from '../plane/camera.ts';

const LARGEST_DISPLAY_SCALE = 2;

/** Sizes a canvas in device pixels for a layout size, and returns the pixel ratio. */
export function sizeCanvas(canvas: HTMLCanvasElement, { w, h }: Size): number {
  const scale = Math.min(window.devicePixelRatio || 1, LARGEST_DISPLAY_SCALE);
  const [width, height] = [Math.max(1, Math.round(w * scale)), Math.max(1, Math.round(h * scale))];
  // Assigning a size clears the canvas, even an unchanged one.
  if (canvas.width !== width) canvas.width = width;
  if (canvas.height !== height) canvas.height = height;
  canvas.style.width = `${w}px`;
  canvas.style.height = `${h}px`;
  return scale;
}
