import type { MarkupShape } from '../../../../contract/drawings.ts';
import { safeJsonParse } from '../../../../rules/values/values.ts';
import type { Size } from './zoom.ts';

export interface Markup {
  id: string;
  shape: MarkupShape;
}

/** A place as fractions of the page's width and height. */
export interface Place {
  x: number;
  y: number;
}

export const MARKUP_COLORS = {
  '#e63946': 'Red',
  '#2563eb': 'Blue',
  '#16a34a': 'Green',
  '#d97706': 'Amber',
  '#7c3aed': 'Violet',
  '#000000': 'Black',
};
export const DEFAULT_COLOR = '#e63946';
export const TEXT_SIZE = 0.02;
/** A drag no longer than this, as a fraction of the page, is a click. */
const SMALLEST_SIDE = 0.005;

/** Marks made before they had a page show on every page. */
export const isOnPage = (mark: { page?: number | null }, page: number): boolean => !mark.page || mark.page === page;

/** The markups of one page, without those whose shape cannot be read. */
export const markupsOnPage = (rows: readonly { id: string; shape_json: string }[], page: number): Markup[] =>
  rows.flatMap(({ id, shape_json }) => {
    const shape = safeJsonParse<MarkupShape | null>(shape_json, null);
    return shape && isOnPage(shape, page) ? { id, shape } : [];
  });

/** Only rectangles can be selected. Their extents are negative when they were dragged left or up. */
export function markupAt(markups: Markup[], { x, y }: Place): Markup | undefined {
  const isBetween = (value: number, start: number, extent: number) => (value - start) * (value - start - extent) <= 0;
  return markups.find(({ shape }) => shape.type === 'rect' && isBetween(x, shape.x, shape.w) && isBetween(y, shape.y, shape.h));
}

/** What a drag through these places has drawn; undefined when it is too small to be meant. */
export function draggedShape(type: 'rect' | 'path', places: Place[], color: string): MarkupShape | undefined {
  if (type === 'path') return places.length >= 2 ? { type, pts: places.map(({ x, y }) => [x, y]), color } : undefined;
  const [{ x, y }, end] = [places[0]!, places.at(-1)!];
  const [w, h] = [end.x - x, end.y - y];
  return Math.abs(w) > SMALLEST_SIDE && Math.abs(h) > SMALLEST_SIDE ? { type, x, y, w, h, color } : undefined;
}

function drawDisc(context: CanvasRenderingContext2D, x: number, y: number, radius: number, fill: string): void {
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
  context.fillStyle = fill;
  context.fill();
  context.strokeStyle = '#fff';
  context.lineWidth = 2;
  context.stroke();
}

function drawCommentMarker(context: CanvasRenderingContext2D, x: number, y: number): void {
  drawDisc(context, x, y, 10, '#f59e0b');
  context.beginPath();
  context.moveTo(x - 4, y + 8);
  context.lineTo(x - 10, y + 15);
  context.lineTo(x + 2, y + 8);
  context.fill();
  context.fillStyle = '#fff';
  context.font = 'bold 9px sans-serif';
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  context.fillText('!', x, y);
}

export function drawMarkupShape(context: CanvasRenderingContext2D, shape: MarkupShape, { width, height }: Size, selected: boolean): void {
  const color = (shape.type !== 'comment' && shape.color) || DEFAULT_COLOR;
  context.save();
  context.strokeStyle = color;
  context.lineWidth = selected ? 3 : 2;
  if (selected) context.setLineDash([6, 3]);
  switch (shape.type) {
    case 'rect':
      context.beginPath();
      context.rect(shape.x * width, shape.y * height, shape.w * width, shape.h * height);
      context.fillStyle = `${color}33`;
      context.fill();
      context.stroke();
      break;
    case 'path':
      context.beginPath();
      for (const [x, y] of shape.pts ?? []) context.lineTo(x * width, y * height);
      context.stroke();
      break;
    case 'text':
      context.font = `${Math.max(12, (shape.fs || TEXT_SIZE) * height)}px sans-serif`;
      context.fillStyle = color;
      context.fillText(shape.text ?? '', shape.x * width, shape.y * height);
      break;
    case 'comment':
      drawCommentMarker(context, shape.x * width, shape.y * height);
  }
  context.restore();
}

export function drawPin(context: CanvasRenderingContext2D, pin: Place & { resolved_at: string | null }, { width, height }: Size): void {
  drawDisc(context, pin.x * width, pin.y * height, 8, pin.resolved_at ? '#22c55e' : '#ef4444');
}
