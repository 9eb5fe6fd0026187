import { rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Handlers } from '../../contract/operation.ts';
import type { printing } from '../../contract/printing.ts';
import type { PdfOptions } from '../../platform/desktop.ts';
import { atomicWriteSync, saveDocument } from '../core/atomic-write.ts';
import { caller } from '../core/caller.ts';
import { desktop } from '../core/desktop.ts';
import { withPaperFont, withPictures, withPrintCSP, withPrintDedupe, withTitle } from './printable-html.ts';

const MAX_WORD_BYTES = 20 * 1024 * 1024;
/** For charts that a document's own scripts draw. One without scripts is complete when it has loaded. */
const SETTLE_MS = 1200;
/** Longer documents are lists, where accessibility tags would outweigh the text. */
const MAX_TAGGED_LENGTH = 50_000;
const PRINTS_ITSELF = /window\.print\s*\(/;

function assertHtml(html: unknown): asserts html is string {
  if (typeof html !== 'string') throw new Error('invalid_html');
}

function assertBytes(bytes: unknown): asserts bytes is Uint8Array {
  if (!(bytes instanceof Uint8Array)) throw new Error('invalid_bytes');
  if (bytes.length === 0) throw new Error('empty_bytes');
}

export const cleanName = (name: string) => name.replace(/[\\/:*?"<>|]+/g, '_');

export async function pdfOf(html: unknown, options: PdfOptions): Promise<Uint8Array> {
  assertHtml(html);
  const settle = /<script/i.test(html) ? SETTLE_MS : 0;
  return desktop().pdf(withPrintCSP(withPaperFont(await withPictures(html))), {
    ...options,
    settle,
    tagged: html.length < MAX_TAGGED_LENGTH,
  });
}

interface Saving {
  /** Called after the user has chosen a path. */
  bytes(): Uint8Array | Promise<Uint8Array>;
  name: string;
  title?: string;
  filter?: string;
  extension?: string;
  autoOpen?: boolean;
}

/** Asks where to save, writes the file and opens it. Null when the dialog was closed. */
export async function saveAs({
  bytes,
  name,
  title,
  filter = 'PDF Files',
  extension = 'pdf',
  autoOpen = true,
}: Saving): Promise<string | null> {
  const path = await desktop().choosePathToSave(
    { title, startPath: name, filters: [{ name: filter, extensions: [extension] }] },
    caller().window,
  );
  if (!path) return null;
  saveDocument(path, await bytes());
  if (autoOpen)
    void desktop()
      .openPath(path)
      .catch(() => {});
  return path;
}

const temporaryFiles = new Set<string>();

/** Saves a temporary file for a mail attachment, readable only by this user. */
function saveTemporary(bytes: Uint8Array, name = `document-${Date.now()}.pdf`): { filePath: string } {
  const filePath = join(desktop().folders.temp, `hbk-${Date.now()}-${cleanName(name)}`);
  atomicWriteSync(filePath, bytes, { mode: 0o600 });
  temporaryFiles.add(filePath);
  return { filePath };
}

/** Deletes a file that was made for a mail; any other stays. */
export function removeTemporary(path: string): void {
  if (temporaryFiles.delete(path)) rmSync(path, { force: true });
}

process.once('exit', () => temporaryFiles.forEach(removeTemporary));

export const documentPrinting: Handlers<
  typeof printing,
  'printToPDF' | 'htmlToPDF' | 'saveWordDoc' | 'savePdfBytes' | 'renderPdfToTemp' | 'writePdfBytesToTemp' | 'openPrintWindow'
> = {
  printToPDF({ autoOpen, ...options } = {}) {
    const window = caller().window ?? desktop().mainWindow();
    if (!window) throw new Error('There is no window to print');
    return saveAs({ bytes: () => desktop().pagePdf(window, options), name: `report-${Date.now()}.pdf`, filter: 'PDF', autoOpen });
  },
  async htmlToPDF({ html, defaultName, landscape, pageSize, autoOpen }) {
    assertHtml(html);
    return saveAs({
      bytes: () => pdfOf(html, { landscape, pageSize, preferPageSize: true }),
      name: defaultName || `document-${Date.now()}.pdf`,
      autoOpen,
    });
  },
  async renderPdfToTemp({ html, name, landscape, pageSize }) {
    return saveTemporary(await pdfOf(html, { landscape, pageSize }), name || undefined);
  },
  async savePdfBytes({ bytes, defaultName, autoOpen }) {
    assertBytes(bytes);
    return saveAs({ bytes: () => bytes, name: defaultName || `document-${Date.now()}.pdf`, autoOpen });
  },
  writePdfBytesToTemp({ bytes, name }) {
    assertBytes(bytes);
    return saveTemporary(bytes, name || undefined);
  },
  async saveWordDoc({ html, defaultName }) {
    assertHtml(html);
    if (Buffer.byteLength(html) > MAX_WORD_BYTES) throw new Error('document too large');
    const name = cleanName(defaultName || 'document').replace(/\.docx?$/i, '');
    const filters = [{ name: 'Word Document', extensions: ['doc'] }];
    const chosen = await desktop().choosePathToSave({ startPath: `${name}.doc`, filters }, caller().window);
    if (!chosen) return null;
    const path = /\.doc$/i.test(chosen) ? chosen : `${chosen}.doc`;
    saveDocument(path, `\ufeff${html}`);
    return path;
  },
  async openPrintWindow({ html, title, landscape, print }) {
    assertHtml(html);
    const titled = title || !/<title/i.test(html) ? withTitle(html, title || 'Print Preview') : html;
    await desktop().showDocument({
      html: withPrintCSP(withPrintDedupe(withPaperFont(await withPictures(titled)))),
      bounds: { width: landscape ? 1100 : 900, height: 1100 },
      print: print || PRINTS_ITSELF.test(html),
    });
    return { ok: true };
  },
};
