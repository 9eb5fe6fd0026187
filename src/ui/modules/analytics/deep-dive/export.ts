import type { Id } from '../../../../contract/operation.ts';
import { toIsoDate } from '../../../../rules/values/dates.ts';
import { api } from '../../../api.ts';
import { deepDiveFileName, generateProjectReport, NOT_LOADED } from './document.ts';

/** Asks where to save the project's deep dive, and opens it. The answer holds its path, or nothing when the dialog was closed. */
export async function exportProjectReportPDF(project: Id) {
  const answer = await api.getProjectReportBundle(project);
  if (!answer.success || !answer.data) throw new Error(NOT_LOADED);
  const now = new Date();
  const html = generateProjectReport(answer.data, now);
  return api.htmlToPDF({ html, defaultName: deepDiveFileName(answer.data.project.name, toIsoDate(now)), landscape: false });
}
