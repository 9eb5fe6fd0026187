import { api } from '../../api.ts';
import type { Outcome } from '../data/outcome.ts';
import { act } from '../dialogs/act.tsx';
import { cleanFileName } from '../files/file-names.ts';
import type { PrintDocument } from './page.ts';
import { injectStyle, layOut, type Pages } from './pagination.ts';
import { type PageSetup, sheetOf } from './paper.ts';
import { wordDocument } from './word.ts';

/** A document as it goes to the printer. */
export interface Finished {
  document: PrintDocument;
  name?: string;
  pages: Pages;
  sheet: PageSetup;
}

/** The title as a file name, in letters of any alphabet. */
function nameOf(document: PrintDocument): string {
  const title = new DOMParser().parseFromString(document, 'text/html').title;
  return (
    title
      .replace(/[^\p{L}\p{N}_\- ]/gu, '')
      .trim()
      .slice(0, 80) || 'report'
  );
}

const because = (what: string) => (error: string) => `${what}: ${error || 'unknown error'}`;

export const printOut = ({ document, pages, sheet }: Finished): Promise<Outcome<unknown>> =>
  act(
    () => api.openPrintWindow({ html: injectStyle(document, pages.css), title: 'Print Preview', landscape: sheet.landscape, print: true }),
    {
      failed: because('Print failed'),
    },
  );

const toPdf = ({ document, name, pages, sheet }: Finished) =>
  api.htmlToPDF({
    html: injectStyle(document, pages.css),
    defaultName: `${name ? cleanFileName(name) : nameOf(document)}.pdf`,
    landscape: sheet.landscape,
    pageSize: sheet.paper,
  });

export const savePdf = (finished: Finished): Promise<Outcome<string | null | undefined>> =>
  act(() => toPdf(finished), { failed: because('PDF save failed') });

async function finish(document: PrintDocument, name?: string): Promise<Finished> {
  const sheet = sheetOf(document);
  return { document, name, sheet, pages: await layOut(document, sheet) };
}

/** For callers that tell the outcome in their own words. */
export const asPdf = async (document: PrintDocument) => toPdf(await finish(document));

/** Sends a document out. The outcome holds the saved file's path, and none when nothing was saved or the dialog was closed. */
export async function deliver(
  document: PrintDocument,
  how: 'preview' | 'print' | 'pdf' | 'word',
  name?: string,
): Promise<Outcome<string | null>> {
  if (how === 'preview') {
    const { showPreview } = await import('./print-preview.tsx');
    showPreview({ document, name });
    return { ok: true, value: null };
  }
  if (how === 'word') {
    return act(() => api.saveWordDoc({ html: wordDocument(document), defaultName: name ? cleanFileName(name) : nameOf(document) }), {
      done: path => (path ? 'Saved Word document' : ''),
      failed: error => `Word export failed: ${error || 'write failed'}`,
    });
  }
  const finished = await finish(document, name);
  const outcome = how === 'print' ? await printOut(finished) : await savePdf(finished);
  return outcome.ok ? { ok: true, value: typeof outcome.value === 'string' ? outcome.value : null } : outcome;
}
