import type { Id } from '../../../../contract/operation.ts';
import { toIsoDate } from '../../../../rules/values/dates.ts';
import { api } from '../../../api.ts';
import { deepDiveFileName, generateProjectReport, NOT_LOADED } from './document.ts';

/** Asks where to save the project's deep dive, and opens it. The answer holds its path, or nothing when the dialog was closed. */
export async function exportProjectReportPDF(project: Id) {
  const bundle = await api.getProjectReportBundle(project, { sumsOnly: true });
  if (!bundle.success || !bundle.data) throw new Error(NOT_LOADED);
  const now = new Date();
  const html = generateProjectReport(bundle.data, now);
  return api.htmlToPDF({ html, defaultName: deepDiveFileName(bundle.data.project.name, toIsoDate(now)), landscape: false });
}
