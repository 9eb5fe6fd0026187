import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import { useEffect, useState } from 'react';
import { readSheetPdf } from '../../../api.ts';
import { openPdf, pdfErrorText } from '../../../kit/index.ts';
import { sharedCache } from './shared-cache.ts';

const PDF_CACHE_LIMIT = 15;
const PREFETCH_SHEETS_AFTER_MS = 1500;
const STUCK_AFTER_MS = 3000;

/** The sheet or its file is gone. */
export class NoPdfData extends Error {}

/** Loads the document without the cache. The caller must destroy it. */
export async function loadSheetPdf(sheetId: string): Promise<PDFDocumentProxy> {
  const bytes = await readSheetPdf(sheetId);
  if (!bytes) throw new NoPdfData('No PDF data returned for this sheet.');
  const task = await openPdf(bytes);
  try {
    return await task.promise;
  } catch (error) {
    void task.destroy();
    throw new Error(`Failed to load PDF: ${pdfErrorText(error)}`, { cause: error });
  }
}

/** Whether the worker answers no more. A damaged page can keep it busy for ever, and fill the memory until the window crashes. */
const isStuck = (pdf: PDFDocumentProxy): Promise<boolean> =>
  Promise.race([
    pdf.getDestination('').then(() => false),
    new Promise<boolean>(resolve => setTimeout(resolve, STUCK_AFTER_MS, true)),
  ]).catch(() => false);

const leaseDocument = sharedCache(PDF_CACHE_LIMIT, { load: loadSheetPdf, close: pdf => pdf.destroy(), isBroken: isStuck });

interface Loaded {
  sheetId?: string;
  pdf?: PDFDocumentProxy;
  error?: Error;
}

/** The sheet's document from the shared cache, held open while the component shows it. Nothing loads without an id. */
export function useSheetDocument(sheetId: string | undefined) {
  const [loaded, setLoaded] = useState<Loaded>({});
  const [attempt, setAttempt] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt loads again.
  useEffect(() => {
    if (!sheetId) return;
    let isWanted = true;
    const lease = leaseDocument(sheetId);
    lease.value.then(
      pdf => isWanted && setLoaded({ sheetId, pdf }),
      error => isWanted && setLoaded({ sheetId, error }),
    );
    return () => {
      isWanted = false;
      setLoaded({});
      lease.release();
    };
  }, [sheetId, attempt]);
  const { pdf, error }: Loaded = loaded.sheetId === sheetId ? loaded : {};
  return { pdf, error, retry: () => setAttempt(attempt + 1) };
}

/** A page of the document, counted from 1, once it is parsed. */
export function usePdfPage(pdf: PDFDocumentProxy | undefined, number: number): { page?: PDFPageProxy; error?: Error } {
  const [loaded, setLoaded] = useState<{ pdf?: PDFDocumentProxy; number?: number; page?: PDFPageProxy; error?: Error }>({});
  useEffect(() => {
    let isWanted = true;
    const loading = pdf?.getPage(number);
    loading?.then(
      page => isWanted && setLoaded({ pdf, number, page }),
      error => isWanted && setLoaded({ pdf, number, error }),
    );
    return () => {
      isWanted = false;
      // Frees the decoded images, which are tens of megabytes for a scan and would be kept for every page seen.
      loading?.then(
        page => page.cleanup(),
        () => {},
      );
    };
  }, [pdf, number]);
  return loaded.pdf === pdf && loaded.number === number ? loaded : {};
}

/** Loads the neighbouring sheets into the cache, one after the other, when the user stays on a sheet for a moment. */
export function usePrefetchedSheets(sheets: { id: string }[], index: number): void {
  const neighbours = [-1, 1, 2, -2].flatMap(step => sheets[index + step]?.id ?? []).join();
  useEffect(() => {
    let isWanted = neighbours !== '';
    const timer = setTimeout(async () => {
      for (const id of neighbours.split(',')) {
        if (!isWanted) return;
        const lease = leaseDocument(id);
        await lease.value.catch(() => {});
        lease.release();
      }
    }, PREFETCH_SHEETS_AFTER_MS);
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [neighbours]);
}

/** Parses the neighbouring pages in idle time. */
export function usePrefetchedPages(pdf: PDFDocumentProxy | undefined, number: number): void {
  useEffect(() => {
    if (!pdf) return;
    const callbacks = [number + 1, number + 2, number - 1]
      .filter(other => other >= 1 && other <= pdf.numPages)
      .map(other => requestIdleCallback(() => pdf.getPage(other).catch(() => {}), { timeout: 3000 }));
    return () => callbacks.forEach(cancelIdleCallback);
  }, [pdf, number]);
}
