import type { Id } from '../../../../contract/operation.ts';
import { toIsoDate } from '../../../../rules/values/dates.ts';
import { api } from '../../../api.ts';
import { deepDiveFileName, generateProjectReport, NOT_LOADED } from './document.ts';

/** Saves the deep dive as a PDF and opens it. Answers with its path, or with nothing when the save dialog was cancelled. */
export async function exportProjectReportPDF(project: Id) {
  const bundle = await api.getProjectReportBundle(project, { sumsOnly: true });
  if (!bundle.success || !bundle.data) throw new Error(NOT_LOADED);
  const now = new Date();
  const html = generateProjectReport(bundle.data, now);
  return api.htmlToPDF({ html, defaultName: deepDiveFileName(bundle.data.project.name, toIsoDate(now)), landscape: false });
}
