import type { Answer } from '../../../../contract/operation.ts';
import { toIsoDate } from '../../../../rules/values/dates.ts';
import { api } from '../../../api.ts';
import { appContext, dataOf } from '../../../kit/index.ts';
import { buildExecutiveSummaryHtml } from './summary.ts';

/** Throws on a failed read, or the summary would print zeros as if they were figures. */
const required = <Value>(what: string, call: Promise<Answer<Value>>): Promise<Value> =>
  dataOf(call, error => `Could not load the ${what} (${error})`);

/** Asks where to save the summary of the portfolio, and opens it. */
export async function saveExecutiveSummaryPdf() {
  const [projects, aggregates, uncostedBills, alerts] = await Promise.all([
    required('projects', api.getProjects()),
    required('budgets and costs', api.getProjectFinancialAggregates()),
    required('vendor bills', api.getUncostedBillSums()),
    required('alerts', api.getAlerts()),
  ]);
  const now = new Date();
  const html = buildExecutiveSummaryHtml({ projects, aggregates, uncostedBills, alerts, settings: appContext().settings }, now);
  return api.htmlToPDF({ html, defaultName: `executive-report-${toIsoDate(now)}.pdf`, landscape: true });
}
