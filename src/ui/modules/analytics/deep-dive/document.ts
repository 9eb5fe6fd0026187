import type { ReportBundle } from '../../../../contract/reports.ts';
import { block, html, type PrintDocument, page } from '../../../kit/index.ts';
import { closingLine, reportBaseCss } from '../paper.ts';
import { deepDiveOf, type Section } from './context.ts';
import {
  renderDocumentation,
  renderRfisSubmittals,
  renderRiskRegister,
  renderSafetyQuality,
  renderScheduleSummary,
  renderSitePhotos,
  renderSubsPosVendors,
  renderSustainability,
} from './control-sections.ts';
import { renderEstimateBreakdown } from './estimate-section.ts';
import {
  renderCashFlowTrend,
  renderChangeOrders,
  renderCostControlBudget,
  renderHoldbackSummary,
  renderWipSchedule,
} from './money-sections.ts';
import { DEEP_DIVE_CSS } from './style.ts';
import { renderCoverPage, renderEvmDashboard, renderExecutiveSummary } from './summary-sections.ts';

export const NOT_LOADED = 'Could not load project data for report';

const onNewPage =
  (render: Section): Section =>
  report => {
    const section = render(report);
    return section && html`<div class="page-break"></div>${section}`;
  };

const SECTIONS: Section[] = [
  renderCoverPage,
  onNewPage(renderExecutiveSummary),
  renderEvmDashboard,
  onNewPage(renderEstimateBreakdown),
  onNewPage(renderCostControlBudget),
  onNewPage(renderChangeOrders),
  onNewPage(renderWipSchedule),
  renderCashFlowTrend,
  renderHoldbackSummary,
  onNewPage(renderScheduleSummary),
  renderRfisSubmittals,
  renderRiskRegister,
  renderSafetyQuality,
  renderSubsPosVendors,
  renderSustainability,
  renderSitePhotos,
  renderDocumentation,
];

type Members = Partial<Record<keyof ReportBundle, string>>;

/** The money figures rest on these: without one of them there is no report. */
const ESSENTIAL: Members = {
  budget: 'budget',
  actualCostsByLine: 'actual costs',
  costsByMonth: 'monthly costs',
  changeOrders: 'change orders',
  uncostedBills: 'vendor bills',
  progressClaims: 'progress claims',
  payments: 'payments',
  creditNotes: 'credit notes',
  holdbackReleases: 'holdback releases',
  scheduleTasks: 'schedule',
};

/** Without these the report is still made, and its cover lists what is missing. */
const DISPENSABLE: Members = {
  estimates: 'estimates',
  estimate: 'estimate',
  holdback: 'holdback summary',
  rfis: 'RFIs',
  submittals: 'submittals',
  risks: 'risks',
  safety: 'safety incidents',
  ncrs: 'NCRs',
  deficiencies: 'deficiencies',
  subs: 'subcontracts',
  pos: 'purchase orders',
  topVendors: 'top vendors',
  sustainability: 'sustainability entries',
  leedCredits: 'LEED credits',
  sitePhotos: 'site photos',
  docs: 'documents',
  meetings: 'meetings',
  dailyReports: 'daily reports',
};

const unreadOf = ({ unread }: ReportBundle, members: Members) => unread.flatMap(name => members[name as keyof Members] ?? []).join(', ');

export function generateProjectReport(bundle: ReportBundle, now: Date): PrintDocument {
  const essential = unreadOf(bundle, ESSENTIAL);
  if (essential) throw new Error(`${NOT_LOADED}: ${essential}`);
  const lacking = unreadOf(bundle, DISPENSABLE);
  const report = deepDiveOf(bundle, now);
  const { project, company, reportDate } = report;
  const [cover, ...sections] = SECTIONS.map(render => render(report));
  return page(
    {
      title: `Project Deep-Dive — ${project.name} — ${reportDate}`,
      settings: bundle.settings,
      head: false,
      footer: false,
      margins: '12mm',
      baseCss: reportBaseCss + DEEP_DIVE_CSS,
    },
    [
      html`<main>${[
        cover,
        lacking && html`<p class="missing">Could not be read, and not counted in this report: ${lacking}.</p>`,
        sections,
        block.disclaimer('financial'),
        closingLine(`${company} — Confidential · Generated ${reportDate}`, project.name),
      ]}</main>`,
    ],
  );
}

const LONGEST_NAME = 60;

export const deepDiveFileName = (projectName: string | null, today: string): string =>
  `${(projectName || 'project').replace(/[\\/:*?"<>|]+/g, '_').slice(0, LONGEST_NAME)}-deep-dive-${today}.pdf`;
