import { useLayoutEffect, useRef } from 'react';
import type { Pin } from '../../../../contract/drawings.ts';
import { drawMarkupShape, drawPin, type Markup } from './markups.ts';
import { canvasSize, type Size } from './zoom.ts';

export interface MarksCanvasProps {
  /** The page as it is shown, in layout pixels. */
  size: Size;
  markups: Markup[];
  pins: Pin[];
  selectedId?: string;
}

/** Markups and pins over a page. Without any, the canvas has size 0 to save memory. */
export function MarksCanvas({ size: { width, height }, markups, pins, selectedId }: MarksCanvasProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useLayoutEffect(() => {
    const size = { width, height };
    const pixels = markups.length + pins.length > 0 ? canvasSize(size, window.devicePixelRatio || 1) : { width: 0, height: 0 };
    const context = Object.assign(canvas.current!, pixels).getContext('2d')!;
    context.scale(pixels.width / width, pixels.height / height);
    for (const { id, shape } of markups) drawMarkupShape(context, shape, size, id === selectedId);
    for (const pin of pins) drawPin(context, pin, size);
  }, [width, height, markups, pins, selectedId]);
  return <canvas ref={canvas} className="marks-canvas" />;
}
