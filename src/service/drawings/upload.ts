import { randomUUID } from 'node:crypto';
import { copyFile, mkdir, rm, stat } from 'node:fs/promises';
import { basename, dirname, extname, join, relative } from 'node:path';
import type { drawings } from '../../contract/drawings.ts';
import type { Notices } from '../../contract/notices.ts';
import type { Handlers } from '../../contract/operation.ts';
import { caller } from '../core/caller.ts';
import { inTransaction } from '../core/database.ts';
import { desktop } from '../core/desktop.ts';
import { couldNotBe, errorText } from '../core/errors.ts';
import { insertRow } from '../core/writer.ts';
import { extension, pickedFile } from '../files/paths.ts';
import { drawingsDir, storedFile } from './files.ts';
import { type PdfSummary, startPdfProcess } from './pdf-process.ts';

const LETTER: PdfSummary = { pageCount: 1, width: 612, height: 792 };

const notify = <Name extends keyof Notices>(name: Name, payload: Notices[Name]) => caller().window?.notify(name, payload);

/** A file that cannot be parsed is still kept: the viewer may be able to show it. */
async function measure(file: string): Promise<PdfSummary> {
  const pdf = startPdfProcess(file);
  try {
    const { pageCount, width, height } = await pdf.summary;
    return { pageCount: pageCount || LETTER.pageCount, width: width || LETTER.width, height: height || LETTER.height };
  } catch (error) {
    console.warn('[drawings:upload-set] PDF probe failed (using fallback dims):', errorText(error));
    return LETTER;
  } finally {
    await pdf.stop();
  }
}

/** Returns the size of the copy. */
async function copy(source: string, target: string): Promise<number> {
  try {
    await mkdir(dirname(target), { recursive: true });
    await copyFile(source, target);
    return (await stat(target)).size;
  } catch (error) {
    await rm(target, { force: true }).catch(() => {});
    return couldNotBe('copied', source)(error);
  }
}

export const upload: Handlers<typeof drawings, 'uploadSet'> = {
  /** A set is one PDF, kept whole as one sheet that the viewer pages through. */
  async uploadSet(project, path) {
    if (!project) throw new Error('projectId required');
    if (!path || typeof path !== 'string') throw new Error('filePath required');
    const source = pickedFile(path, 'Source PDF not found');
    if (extension(source) !== '.pdf') throw new Error(`Drawings must be PDF files. Got: ${extname(source)}`);

    const setId = randomUUID();
    const now = new Date().toISOString();
    const target = storedFile(join(drawingsDir(project), 'originals', `${setId}.pdf`));
    notify('drawings:upload-progress', { setId, phase: 'copying', current: 0, total: 1 });
    const total_bytes = await copy(source, target);
    notify('drawings:upload-progress', { setId, phase: 'indexing', current: 1, total: 1 });

    const name = basename(source, '.pdf');
    const storedPath = relative(desktop().folders.userData, target);
    const times = { uploaded_at: now, created_at: now, updated_at: now };
    const set = { id: setId, project_id: String(project), name, original_path: storedPath, sheet_count: 1, total_bytes, ...times };
    try {
      const { pageCount, width, height } = await measure(target);
      const sheet = { id: randomUUID(), set_id: setId, sheet_number: name, discipline: null, page_index: 0, pdf_path: storedPath };
      // Both or neither: a program that ends here must not leave a set without its sheet.
      inTransaction(() => {
        insertRow('drawing_sets', set);
        insertRow('drawing_sheets', { ...sheet, width_pt: width, height_pt: height, created_at: now, updated_at: now });
      });
      notify('drawings:upload-complete', { setId, sheetCount: 1, pageCount });
      return { ok: true, setId, sheetCount: 1, pageCount };
    } catch (failure) {
      const error = errorText(failure);
      insertRow('drawing_sets', { ...set, status: 'failed' });
      notify('drawings:upload-error', { setId, error });
      return { ok: false, error };
    }
  },
};
