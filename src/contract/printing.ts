import { alias, read } from './operation.ts';

interface HtmlPrint {
  html: string;
  defaultName?: string;
  landscape?: boolean;
  pageSize?: string;
  /** The saved file is opened, unless false. */
  autoOpen?: boolean;
}

/** Returns the saved file's path; null or undefined when the dialog was cancelled. */
const printToPDF = read<(options?: Omit<HtmlPrint, 'html'>) => string | null>({ channel: 'print:to-pdf' });

export const printing = {
  htmlToPDF: read<(document: HtmlPrint) => string | null | undefined>({ channel: 'print:html-to-pdf' }),
  saveWordDoc: read<(document: { html: string; defaultName?: string }) => string | null>({ channel: 'print:save-word-doc' }),
  savePdfBytes: read<(document: { bytes: Uint8Array; defaultName?: string; autoOpen?: boolean }) => string | null>({
    channel: 'print:save-pdf-bytes',
  }),
  renderPdfToTemp: read<(document: { html: string; name?: string; landscape?: boolean; pageSize?: string }) => { filePath: string }>({
    channel: 'print:render-pdf-temp',
  }),
  writePdfBytesToTemp: read<(document: { bytes: Uint8Array; name?: string }) => { filePath: string }>({ channel: 'print:write-pdf-temp' }),
  /** With `print`, or when the document prints itself, the print dialog opens over it. */
  openPrintWindow: read<(document: { html: string; title?: string; landscape?: boolean; print?: boolean }) => { ok: true }>({
    channel: 'print:open-window',
  }),

  // No screen calls these.
  printToPDF,
  print: alias('printToPDF', printToPDF),
};
