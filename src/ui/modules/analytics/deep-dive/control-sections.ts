import { computeCriticalPath } from '../../../../rules/schedule/critical-path.ts';
import { daysBetween } from '../../../../rules/values/dates.ts';
import { formatQuantity } from '../../../../rules/values/money.ts';
import { countOf, normalized, num, type Stored, sumOf } from '../../../../rules/values/values.ts';
import { band, html, printedTable, type Tone } from '../../../kit/index.ts';
import { cardRow, notice, openColours, percentText, reportKpiCard, reportSectionHeading, statusPill } from '../paper.ts';
import { amountColumn, caption, dateColumn, type Section, shareNote } from './context.ts';

const MOST_TASKS = 12;
const MOST_RISKS = 5;
const MOST_VENDORS = 8;
const LONGEST_PHOTO_NOTE = 80;

type WithStatus = { status?: Stored };

const withStatus = (records: readonly WithStatus[], ...statuses: string[]) =>
  countOf(records, record => statuses.includes(normalized(record.status)));

/** Counts the records that have none of the `final` statuses. */
const stillOpen = (records: readonly WithStatus[], ...final: string[]) => records.length - withStatus(records, ...final);

const allEmpty = (...lists: unknown[][]) => lists.every(list => list.length === 0);

export const renderScheduleSummary: Section = ({ scheduleTasks: tasks, today }) => {
  if (tasks.length === 0) return false;
  const { critical, cyclic } = computeCriticalPath(tasks);
  const ended = tasks.filter(task => num(daysBetween(task.end_date, today)) > 0);
  const plannedDays = sumOf(tasks, task => Math.max(0, num(daysBetween(task.start_date, task.end_date))));
  return html`${[
    reportSectionHeading('Schedule Summary'),
    cardRow(
      reportKpiCard('Total Tasks', tasks.length),
      reportKpiCard(
        'Milestones',
        countOf(tasks, task => task.milestone),
      ),
      cyclic ? reportKpiCard('Critical Path', '—', 'Tasks are linked in a cycle') : reportKpiCard('Critical Path', critical.size),
      reportKpiCard('Overdue', stillOpen(ended, 'completed', 'done'), `${plannedDays} days planned`),
    ),
    printedTable({
      rows: tasks.slice(0, MOST_TASKS),
      columns: [
        { key: 'name', label: 'Task' },
        dateColumn('start_date', 'Start'),
        dateColumn('end_date', 'End'),
        { key: 'pct_complete', label: '% Done', align: 'right', as: percentText },
        { label: 'Status', value: task => statusPill(task.status) },
      ],
    }),
  ]}`;
};

export const renderRfisSubmittals: Section = ({ rfis, submittals }) =>
  !allEmpty(rfis, submittals) &&
  html`${reportSectionHeading('RFIs & Submittals')}${cardRow(
    reportKpiCard('Total RFIs', rfis.length),
    reportKpiCard('Open RFIs', stillOpen(rfis, 'closed', 'answered', 'resolved', 'void')),
    reportKpiCard('Total Submittals', submittals.length),
    reportKpiCard('Open Submittals', stillOpen(submittals, 'approved', 'approved as noted', 'closed', 'returned')),
  )}`;

export const renderRiskRegister: Section = ({ risks }) =>
  risks.length > 0 &&
  html`${reportSectionHeading('Risk Register', 'Top 5 by score', '#7c2d12')}${printedTable({
    rows: risks.slice(0, MOST_RISKS),
    className: 'risks',
    columns: [
      { key: 'description', label: 'Risk' },
      { key: 'category', label: 'Category' },
      {
        label: 'Score',
        value: risk => num(risk.risk_score) || null,
        align: 'center',
        strong: true,
        tone: risk =>
          band<Tone>(
            num(risk.risk_score),
            [
              [15, 'red'],
              [8, 'yellow'],
            ],
            'green',
          ),
      },
      { label: 'Status', value: risk => risk.status || 'open' },
      { key: 'mitigation', label: 'Mitigation', tone: () => 'gray' },
    ],
  })}`;

export const renderSafetyQuality: Section = ({ safety, ncrs, deficiencies, today }) => {
  if (allEmpty(safety, ncrs, deficiencies)) return false;
  const incidents = countOf(safety, incident => incident.date?.slice(0, 4) === today.slice(0, 4));
  const openNcrs = stillOpen(ncrs, 'closed', 'voided');
  const openDeficiencies = stillOpen(deficiencies, 'resolved', 'verified', 'closed');
  const grade = incidents === 0 && openNcrs === 0 ? 'A' : openNcrs <= 2 ? 'B' : 'C';
  return html`${reportSectionHeading('Safety & Quality')}${cardRow(
    reportKpiCard('Safety Incidents (YTD)', incidents, `${safety.length} all-time`),
    reportKpiCard('Open NCRs', openNcrs, '', openColours(openNcrs)),
    reportKpiCard('Open Deficiencies', openDeficiencies, '', openColours(openDeficiencies)),
    reportKpiCard('Quality Score', grade, 'A = clean · C = needs review'),
  )}`;
};

export const renderSubsPosVendors: Section = ({ subs, pos, topVendors, money }) => {
  if (allEmpty(subs, pos, topVendors)) return false;
  const awarded = sumOf(subs, sub => num(sub.contract_value));
  const paid = sumOf(subs, sub => num(sub.paid_to_date));
  const ordered = sumOf(pos, order => num(order.amount));
  const received = sumOf(pos, order => num(order.received_amount));
  return html`${[
    reportSectionHeading('Subcontracts, POs & Top Vendors'),
    cardRow(
      reportKpiCard('Subs Awarded', subs.length, money(awarded)),
      // Payments are recorded on bills, not on subcontracts, and $0.00 would claim that nothing was paid.
      paid === 0 ? reportKpiCard('Subs Paid', '—') : reportKpiCard('Subs Paid', money(paid), shareNote(paid, awarded, 'paid')),
      reportKpiCard('Open POs', pos.length, money(ordered)),
      reportKpiCard('PO Received', money(received), shareNote(received, ordered, 'received')),
    ),
    topVendors.length > 0 && [
      caption('Top Vendors by Spend'),
      printedTable({
        rows: topVendors.slice(0, MOST_VENDORS),
        columns: [
          { key: 'name', label: 'Vendor' },
          { key: 'rows', label: 'Invoices', align: 'right' },
          { ...amountColumn('total', 'Total Spend', money), strong: true },
        ],
      }),
    ],
  ]}`;
};

export const renderSustainability: Section = ({ sustainability, leedCredits }) =>
  !allEmpty(sustainability, leedCredits) &&
  html`${reportSectionHeading('Sustainability', 'Carbon footprint + LEED tracking', '#15803d')}${cardRow(
    reportKpiCard(
      'CO₂e (kg)',
      formatQuantity(Math.round(sumOf(sustainability, entry => num(entry.total_kg_co2e)))),
      'Total embodied carbon',
    ),
    // No price of carbon is recorded anywhere, and $0.00 would claim that it costs nothing.
    reportKpiCard('Sustainability $', '—', 'Carbon-as-cost impact'),
    reportKpiCard('LEED Credits Achieved', withStatus(leedCredits, 'achieved')),
    reportKpiCard('LEED Credits Targeted', withStatus(leedCredits, 'targeted')),
  )}`;

export const renderSitePhotos: Section = ({ sitePhotos }) =>
  sitePhotos.length > 0 &&
  html`${reportSectionHeading('Site Photos', 'Recent captures')}${printedTable({
    rows: sitePhotos,
    columns: [
      dateColumn('taken_at', 'Date'),
      { key: 'scope', label: 'Scope' },
      { key: 'phase', label: 'Phase' },
      { key: 'notes', label: 'Notes', as: notes => String(notes ?? '').slice(0, LONGEST_PHOTO_NOTE), tone: () => 'gray' },
    ],
  })}${notice('Photo files stored in project folder — see Site Photos module to view.')}`;

export const renderDocumentation: Section = ({ docs, meetings, dailyReports }) =>
  !allEmpty(docs, meetings, dailyReports) &&
  html`${reportSectionHeading('Documentation, Meetings & Daily Logs')}${cardRow(
    reportKpiCard('Documents on File', docs.length),
    reportKpiCard('Meetings Logged', meetings.length, 'Last 20 captured'),
    reportKpiCard('Daily Reports', dailyReports.length, 'Last 30 captured'),
  )}`;
