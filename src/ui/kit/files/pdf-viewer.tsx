import { ChevronLeft, ChevronRight, FileX, Maximize, Minus, Plus, Printer } from 'lucide-react';
import type { PDFDocumentLoadingTask, PDFDocumentProxy, PDFPageProxy, RenderTask } from 'pdfjs-dist';
import { type RefObject, useCallback, useEffect, useRef, useState } from 'react';
import { api } from '../../api.ts';
import { EmptyState } from '../controls/cards.tsx';
import { ActionButton, act } from '../dialogs/act.tsx';
import { useKeys } from '../dialogs/keys.ts';
import { openPdf, pdfErrorText } from './pdf.ts';
import { keepMiddle, zoomFactor } from './zoom.ts';

/** Debounces rendering during fast paging or zooming. */
const RENDER_DEBOUNCE_MS = 80;
const PROGRESSIVE_DELAY_MS = 400;
const PAGE_MARGIN = 48;
/** Pixels of a printed page's longer side: sharp up to 11 by 17 inches. */
const PRINT_LENGTH = 3400;
/** A large drawing far zoomed in would take more memory than a canvas may have. */
const MAX_PIXELS = 64_000_000;

async function bytesOf(source: string | Blob): Promise<Uint8Array> {
  if (typeof source !== 'string') return new Uint8Array(await source.arrayBuffer());
  const text = atob(source.slice(source.indexOf(',') + 1));
  const bytes = new Uint8Array(text.length);
  for (let index = 0; index < text.length; index++) bytes[index] = text.charCodeAt(index);
  return bytes;
}

function drawOn(canvas: HTMLCanvasElement, page: PDFPageProxy, scale: number): RenderTask {
  const { width, height } = page.getViewport({ scale: 1 });
  const viewport = page.getViewport({ scale: Math.min(scale, Math.sqrt(MAX_PIXELS / (width * height))) });
  Object.assign(canvas, { width: Math.round(viewport.width), height: Math.round(viewport.height) });
  return page.render({ canvas, viewport });
}

async function printPage(page: PDFPageProxy): Promise<void> {
  const canvas = document.createElement('canvas');
  await act(
    async () => {
      const { width, height } = page.getViewport({ scale: 1 });
      await drawOn(canvas, page, PRINT_LENGTH / Math.max(width, height)).promise;
      const landscape = width > height;
      const style = `@page { size: ${landscape ? 'landscape' : 'portrait'}; margin: 0 } body { margin: 0 }
        img { display: block; width: 100vw; height: 100vh; object-fit: contain }`;
      const html = `<!doctype html><title>Page ${page.pageNumber}</title><style>${style}</style><img alt="" src="${canvas.toDataURL()}">`;
      return api.openPrintWindow({ html, landscape, print: true });
    },
    { failed: error => `Print failed: ${error || 'unknown error'}` },
  );
}

interface Opened {
  pdf?: PDFDocumentProxy;
  page: number;
  zoom: number;
  error: string;
}
const NOTHING: Opened = { page: 1, zoom: 1, error: '' };

/** The zoom at which the whole first page fits. */
async function fitZoom(pdf: PDFDocumentProxy, area: HTMLElement): Promise<number> {
  const { width, height } = (await pdf.getPage(1)).getViewport({ scale: 1 });
  return zoomFactor(Math.min((area.clientWidth - PAGE_MARGIN) / width, (area.clientHeight - PAGE_MARGIN) / height));
}

function useDocument(source: string | Blob, area: RefObject<HTMLElement | null>) {
  const [opened, setOpened] = useState(NOTHING);
  useEffect(() => {
    let wanted = true;
    let task: PDFDocumentLoadingTask | undefined;
    const load = async () => {
      task = await openPdf(await bytesOf(source));
      if (!wanted) return void task.destroy();
      const pdf = await task.promise;
      const zoom = await fitZoom(pdf, area.current!);
      if (wanted) setOpened({ ...NOTHING, pdf, zoom });
    };
    setOpened(NOTHING);
    load().catch(error => wanted && setOpened({ ...NOTHING, error: `Failed to load PDF: ${pdfErrorText(error)}` }));
    return () => {
      wanted = false;
      void task?.destroy();
    };
  }, [source, area]);
  const change = useCallback((changes: Partial<Opened>) => setOpened(now => ({ ...now, ...changes })), []);
  return [opened, change] as const;
}

/** One page at a time, with keys for paging and size. The document is a data address or a file. */
export function PdfViewer({ dataUrl }: { dataUrl: string | Blob }) {
  const area = useRef<HTMLDivElement>(null);
  const sheet = useRef<HTMLDivElement>(null);
  const [{ pdf, page, zoom, error }, change] = useDocument(dataUrl, area);
  const [drawing, setDrawing] = useState(true);
  const drawn = useRef(0);

  useEffect(() => {
    if (!pdf) return;
    let wanted = true;
    let task: RenderTask | undefined;
    const draw = async () => {
      const shown = await pdf.getPage(page);
      if (!wanted) return;
      const { width, height } = shown.getViewport({ scale: zoom });
      const canvas = document.createElement('canvas');
      canvas.style.cssText = `width: ${Math.round(width)}px; height: ${Math.round(height)}px`;
      task = drawOn(canvas, shown, zoom * (window.devicePixelRatio || 1));
      // Show a complex drawing progressively while it renders.
      await Promise.race([task.promise, new Promise(resolve => setTimeout(resolve, PROGRESSIVE_DELAY_MS))]);
      if (!wanted || !area.current) return;
      keepMiddle(area.current, () => sheet.current?.replaceChildren(canvas));
      if (drawn.current !== page) area.current.scrollTop = 0;
      drawn.current = page;
      await task.promise;
      setDrawing(false);
    };
    setDrawing(true);
    const timer = setTimeout(() => {
      draw().catch(failure => wanted && change({ error: `Render failed: ${pdfErrorText(failure)}` }));
    }, RENDER_DEBOUNCE_MS);
    return () => {
      wanted = false;
      clearTimeout(timer);
      task?.cancel();
    };
  }, [pdf, page, zoom, change]);

  const count = pdf?.numPages ?? 0;
  const turnPage = (by: number) => pdf && change({ page: Math.max(1, Math.min(count, page + by)), error: '' });
  const size = (by: number) => change({ zoom: zoomFactor(zoom + by) });
  const fit = async () => pdf && area.current && change({ zoom: await fitZoom(pdf, area.current) });
  const [back, on, larger, smaller] = [() => turnPage(-1), () => turnPage(1), () => size(0.25), () => size(-0.25)];
  useKeys({
    ...{ ArrowLeft: back, PageUp: back, ArrowRight: on, PageDown: on },
    ...{ '+': larger, '=': larger, '-': smaller, F: fit, 'Shift+F': fit },
  });

  return (
    <div className="pdf-viewer">
      <div className="preview-tools" role="toolbar" aria-label="Pages and size">
        <ActionButton iconOnly label="Previous page" icon={<ChevronLeft />} disabled={page === 1} run={back} />
        <output aria-label="Page">
          {page} / {count || '…'}
        </output>
        <ActionButton iconOnly label="Next page" icon={<ChevronRight />} disabled={page >= count} run={on} />
        <hr />
        <ActionButton iconOnly label="Zoom out" hint="Zoom out (-)" icon={<Minus />} run={smaller} />
        <output aria-label="Size">{Math.round(zoom * 100)}%</output>
        <ActionButton iconOnly label="Zoom in" hint="Zoom in (+)" icon={<Plus />} run={larger} />
        <ActionButton label="Fit" hint="Fit page to window (F)" icon={<Maximize />} run={fit} />
        <ActionButton label="100%" hint="Reset to 100%" run={() => change({ zoom: 1 })} />
        <hr />
        <ActionButton
          label="Print"
          hint="Print current page"
          icon={<Printer />}
          disabled={!pdf}
          run={async () => pdf && printPage(await pdf.getPage(page))}
        />
        {drawing && !error && <span className="spinner" role="status" aria-label="Drawing the page" />}
      </div>
      <div ref={area} className="desk">
        {error ? (
          <EmptyState icon={<FileX />} title="Could not display this file" message={error} />
        ) : (
          <div ref={sheet} className="sheet" />
        )}
      </div>
    </div>
  );
}
