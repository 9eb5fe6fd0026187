import { join } from 'node:path';
import type { estimating } from '../../contract/estimating.ts';
import type { Handlers } from '../../contract/operation.ts';
import { escapeHtml } from '../../rules/values/text.ts';
import { desktop } from '../core/desktop.ts';
import { errorText } from '../core/errors.ts';
import { sendEmail } from '../mail/send.ts';
import { cleanName, pdfOf, saveAs } from '../printing/documents.ts';

/** A refused sign-in or a full disk is reported to the user, but not written to the error log. */
async function answered<Result>(work: () => Promise<Result>): Promise<Result | { success: false; error: string }> {
  try {
    return await work();
  } catch (error) {
    return { success: false, error: errorText(error) };
  }
}

const PDF = { title: 'Save Estimate PDF', filter: 'PDF Document', extension: 'pdf' };
const WORKBOOK = { title: 'Save Excel Workbook', filter: 'Excel Workbook', extension: 'xlsx' };

async function saveExport(kind: typeof PDF, bytes: Uint8Array, filename?: string) {
  const name = join(desktop().folders.documents, `${cleanName(filename || 'estimate')}.${kind.extension}`);
  const filePath = await saveAs({ ...kind, name, bytes: () => bytes });
  return filePath ? { success: true as const, data: { filePath } } : { success: false as const, error: 'cancelled' };
}

export const estimateExports: Handlers<typeof estimating, 'exportPdf' | 'exportPdfBuffer' | 'saveExcel' | 'emailBid'> = {
  exportPdf: ({ html, filename, landscape }) => answered(async () => saveExport(PDF, await pdfOf(html, { landscape }), filename)),
  exportPdfBuffer: ({ html }) => answered(async () => ({ success: true as const, data: Array.from(await pdfOf(html, {})) })),
  saveExcel: ({ buffer, filename }) => answered(() => saveExport(WORKBOOK, Buffer.from(buffer), filename)),

  emailBid: ({ to, subject, body, pdfBuffer, filename }) =>
    answered(async () => {
      const attachment = pdfBuffer && {
        filename: filename || 'estimate.pdf',
        content: Buffer.from(pdfBuffer).toString('base64'),
        encoding: 'base64' as const,
        contentType: 'application/pdf',
      };
      await sendEmail({
        to,
        subject,
        text: body,
        html: escapeHtml(body).replaceAll('\n', '<br>'),
        attachments: attachment ? [attachment] : [],
      });
      return { success: true as const };
    }),
};
