import type { PDFPageProxy } from 'pdfjs-dist';
import { useEffect, useEffectEvent, useRef } from 'react';
import { canvasSize, displaySize, type Size } from './zoom.ts';

/** Frees the pixels now rather than at some later garbage collection. */
function free(canvas: Element | null): void {
  if (canvas instanceof HTMLCanvasElement) canvas.width = 0;
}

async function renderPdfPage(page: PDFPageProxy, pixels: Size, signal: AbortSignal): Promise<HTMLCanvasElement> {
  const canvas = Object.assign(document.createElement('canvas'), pixels);
  const viewport = page.getViewport({ scale: 1 });
  const transform = [pixels.width / viewport.width, 0, 0, pixels.height / viewport.height, 0, 0];
  const task = page.render({ canvas, viewport, transform });
  signal.addEventListener('abort', () => task.cancel());
  try {
    await task.promise;
    signal.throwIfAborted();
    return canvas;
  } catch (error) {
    free(canvas);
    throw error;
  }
}

export interface PagePictureProps {
  page: PDFPageProxy;
  zoom: number;
  /** On a high-density screen, draws first at one pixel per CSS pixel, which is quicker, and then in full resolution. */
  fast?: true;
  /** After the first picture, or with the reason why there is none. */
  onSettled?(error?: Error): void;
}

/** Fills its parent with a page. After a change of zoom, the old picture stays, stretched, until the new one is rendered. */
export function PagePicture({ page, zoom, fast, onSettled }: PagePictureProps) {
  const holder = useRef<HTMLDivElement>(null);
  const settle = useEffectEvent((error?: Error) => onSettled?.(error));

  useEffect(() => {
    const abort = new AbortController();
    const element = holder.current!;
    const display = displaySize(page.getViewport({ scale: 1 }), zoom);
    const [quick, sharp] = [canvasSize(display, 1), canvasSize(display, window.devicePixelRatio || 1)];
    const show = async (pixels: Size) => {
      const canvas = await renderPdfPage(page, pixels, abort.signal);
      free(element.firstElementChild);
      element.replaceChildren(canvas);
      settle();
    };
    const draw = async () => {
      // A failed quick pass is ignored, since the sharp one follows.
      if (fast && quick.width < sharp.width) await show(quick).catch(() => {});
      if (!abort.signal.aborted) await show(sharp);
    };
    draw().catch(error => abort.signal.aborted || settle(error));
    return () => abort.abort();
  }, [page, zoom, fast]);

  useEffect(() => {
    const element = holder.current!;
    return () => free(element.firstElementChild);
  }, []);

  return <div ref={holder} className="page-picture" />;
}
