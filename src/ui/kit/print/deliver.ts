import { api } from '../../api.ts';
import { dataOf, type Outcome } from '../data/outcome.ts';
import { act } from '../dialogs/act.tsx';
import { cleanFileName } from '../files/file-names.ts';
import type { PrintDocument } from './page.ts';
import { injectStyle, layOut, type Pages } from './pagination.ts';
import { type PageSetup, sheetOf } from './paper.ts';
import { withPictureSizes, wordDocument } from './word.ts';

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

const withReason = (prefix: string) => (error: string) => `${prefix}: ${error || 'unknown error'}`;

export const printOut = ({ document, pages, sheet }: Finished): Promise<Outcome<unknown>> =>
  act(() => api.openPrintWindow({ html: injectStyle(document, pages.css), landscape: sheet.landscape, print: true }), {
    failed: withReason('Print failed'),
  });

const toPdf = ({ document, name, pages, sheet }: Finished) =>
  api.htmlToPDF({
    html: injectStyle(document, pages.css),
    defaultName: `${name ? cleanFileName(name) : nameOf(document)}.pdf`,
    landscape: sheet.landscape,
    pageSize: sheet.paper,
  });

export const savePdf = (finished: Finished): Promise<Outcome<string | null | undefined>> =>
  act(() => toPdf(finished), { failed: withReason('PDF save failed') });

async function finish(document: PrintDocument, name?: string): Promise<Finished> {
  const sheet = sheetOf(document);
  return { document, name, sheet, pages: await layOut(document, sheet) };
}

/** For callers that show their own success or failure message. */
export const asPdf = async (document: PrintDocument) => toPdf(await finish(document));

/** The document as a temporary PDF file that a message can take along. It throws when the PDF cannot be made. */
export async function pdfAttachment(document: PrintDocument, name?: string): Promise<{ filename: string; path: string }> {
  const { pages, sheet } = await finish(document);
  const filename = `${name ? cleanFileName(name) : nameOf(document)}.pdf`;
  const html = injectStyle(document, pages.css);
  const { filePath } = await dataOf(api.renderPdfToTemp({ html, name: filename, landscape: sheet.landscape, pageSize: sheet.paper }));
  return { filename, path: filePath };
}

/**
 * Sends a document out. The outcome holds the saved file's path, and none when nothing was saved or the dialog was closed.
 */
export async function deliver(
  document: PrintDocument,
  target: 'preview' | 'print' | 'pdf' | 'word',
  name?: string,
): Promise<Outcome<string | null>> {
  if (target === 'preview') {
    const { showPreview } = await import('./print-preview.tsx');
    showPreview({ document, name });
    return { ok: true, value: null };
  }
  if (target === 'word') {
    const defaultName = name ? cleanFileName(name) : nameOf(document);
    return act(async () => api.saveWordDoc({ html: wordDocument(await withPictureSizes(document)), defaultName }), {
      done: path => (path ? 'Saved Word document' : ''),
      failed: error => `Word export failed: ${error || 'write failed'}`,
    });
  }
  const finished = await finish(document, name);
  const outcome = target === 'print' ? await printOut(finished) : await savePdf(finished);
  return outcome.ok ? { ok: true, value: typeof outcome.value === 'string' ? outcome.value : null } : outcome;
}
