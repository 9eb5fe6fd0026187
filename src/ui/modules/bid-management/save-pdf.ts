import { api } from '../../api.ts';
import { act, cleanFileName, type PrintDocument } from '../../kit/index.ts';

export const savePdf = (html: PrintDocument, name: string, { landscape = false } = {}) =>
  act(() => api.exportPdf({ html, filename: cleanFileName(name), landscape }), {
    busy: 'Generating PDF…',
    done: 'PDF saved',
    failed: 'PDF export failed',
  });
