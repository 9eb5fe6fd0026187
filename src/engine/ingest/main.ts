// The child process that reads one PDF for the service: see `startPdfProcess`.
import { rmSync } from 'node:fs';
import { fileReason } from '../../service/core/errors.ts';
import type { PageJob, PdfSummary, Reply, TiledPage } from '../../service/drawings/pdf-process.ts';
import { logTo } from '../log.ts';
import { openDocument, type PdfDocument } from './pdfium.ts';

let staging: string | undefined;

// The service stops a child that it no longer needs, so this means that the service itself has died.
process.on('disconnect', () => {
  try {
    if (staging) rmSync(staging, { recursive: true, force: true, maxRetries: 3 });
  } finally {
    process.exit();
  }
});

const reply = (message: Reply<PdfSummary | TiledPage>) => process.send!(message, () => {});

async function runJob(document: PdfDocument, job: PageJob): Promise<void> {
  staging = job.staging;
  try {
    // Loaded late: an upload only measures the file and needs no image encoder.
    const { tilePage } = await import('./tile-page.ts');
    const page = document.loadPage(job.pageIndex);
    reply({ value: await tilePage(page, job).finally(page.close) });
  } catch (error) {
    logTo(job.logPath).error('ingest', `page ${job.pageIndex + 1} failed`, error);
    reply({ error: fileReason(error) });
  }
}

try {
  const document = await openDocument(process.argv[2]!);
  process.on('message', (job: PageJob) => void runJob(document, job));
  reply({ value: { pageCount: document.pageCount, ...document.pageSize(0) } });
} catch (error) {
  reply({ error: fileReason(error) });
}
