import { api } from '../../../api.ts';
import { act, appContext, deliver, escapeHtml, type Form, pdfAttachment, sendMail, toast, toastSent } from '../../../kit/index.ts';
import { emailProblem, rfiEmail } from './email.ts';
import { buildRfiHtml } from './print.ts';
import { type Rfi, type RfiRecord, type RfiSources, rfiFileName } from './rules.ts';

function sourcesOf(rfi: RfiRecord): RfiSources {
  const { project, settings } = appContext();
  return { rfi, project, settings };
}

/** The PDF library is large, so it is loaded on first use. */
const fillableBytes = async (sources: RfiSources) => (await import('./fillable-pdf.ts')).buildFillableRfiPdfBytes(sources);

export const previewRfi = (rfi: RfiRecord) => deliver(buildRfiHtml(sourcesOf(rfi)), 'preview', rfiFileName(rfi));
export const saveRfiPdf = (rfi: RfiRecord) => deliver(buildRfiHtml(sourcesOf(rfi)), 'pdf', rfiFileName(rfi));

export async function saveFillableRfiPdf(rfi: RfiRecord): Promise<void> {
  const built = await act(() => fillableBytes(sourcesOf(rfi)), {
    failed: error => `Could not build fillable PDF: ${error || 'unknown error'}`,
  });
  if (!built.ok) return;
  await act(() => api.savePdfBytes({ bytes: built.value, defaultName: `${rfiFileName(rfi)}-fillable.pdf` }), {
    done: path => (path ? 'Fillable RFI PDF saved' : ''),
  });
}

/** Attaches the fillable PDF, or the printed document if a character is missing in the fillable PDF's font. */
async function rfiAttachment(sources: RfiSources) {
  const name = rfiFileName(sources.rfi);
  const filename = `${name}.pdf`;
  const written = await fillableBytes(sources).then(
    bytes => api.writePdfBytesToTemp({ bytes, name: filename }),
    () => undefined,
  );
  return written?.success ? { filename, path: written.data.filePath } : pdfAttachment(buildRfiHtml(sources), name);
}

/** Mails the RFI as the form holds it, and then saves it with the time of the send. The form stays open. */
export async function emailRfi(form: Form<Rfi>): Promise<void> {
  const problem = emailProblem(form.draft);
  if (problem) return void toast.error(problem);
  const sources = sourcesOf(form.draft);
  const message = rfiEmail(form.draft, sources.project?.name);
  const html = `<p>${escapeHtml(message.text).replaceAll('\n', '<br/>')}</p>`;
  const sent = await sendMail({ ...message, html }, { attach: () => rfiAttachment(sources) });
  if (!sent.ok) return;
  form.set({ last_emailed_at: new Date().toISOString() });
  const saved = await form.save({ stay: true });
  // Shown last, so that the save's own toast does not cover it.
  const copies = message.cc.length - (sent.value.rejected?.length ?? 0);
  const warning = saved.ok || !saved.error ? undefined : `The RFI is not saved yet: ${saved.error}`;
  toastSent(`Sent to ${message.to}${copies > 0 ? ` (+${copies} cc)` : ''}`, sent.value, warning);
}
