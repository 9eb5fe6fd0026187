import { calcEVM } from '../../../../rules/cost/earned-value.ts';
import { clientOf, tradeOf } from '../../../../rules/projects/projects.ts';
import { projectBudget } from '../../../../rules/reports/wip.ts';
import { plural } from '../../../../rules/values/text.ts';
import { num } from '../../../../rules/values/values.ts';
import { block, groupedBarSvg, html } from '../../../kit/index.ts';
import { isGain } from '../../../shared/reports/tones.ts';
import { COLOURS, cardRow, gainColours, healthPill, percentText, reportKpiCard, reportSectionHeading, statusPill } from '../paper.ts';
import { CHART_SIZE, type DeepDive, day, type Section } from './context.ts';

const CONTENTS = [
  'Executive Summary & EVM Dashboard',
  'Estimate Financial Breakdown — labour, material, wastage, OH, profit, contingency',
  'Cost Control — MasterFormat Budget by scope',
  'Change Orders — approved, pending, financial impact',
  'Financial Report — WIP schedule, billings, backlog, profit forecast',
  'Cash Flow trend & Holdback summary',
  'Schedule, RFIs & Submittals, Risks',
  'Safety & Quality, Subs & Vendors',
  'Site Photos, Sustainability, Documents',
];

/** Without a budget the contract stands in for it. */
function headlineFigures({ project, financials }: DeepDive) {
  const contract = num(project.contract_value);
  const budget = projectBudget(project, financials.originalBudget);
  const hasBudget = budget > 0;
  const bac = hasBudget ? budget : contract;
  const { cpi } = calcEVM(financials);
  return {
    contract,
    hasBudget,
    bac,
    revised: hasBudget ? budget + financials.totalCOAmount : contract,
    forecast: financials.forecastCost > 0 ? financials.forecastCost : bac,
    cpi,
    cpiText: cpi?.toFixed(2) ?? '—',
    complete: percentText(financials.pctComplete * 100),
  };
}

export const renderCoverPage: Section = report => {
  const { project, company, money, reportDate } = report;
  const { contract, complete, cpiText, forecast } = headlineFigures(report);
  const tile = (label: string, value: string) => reportKpiCard(label, value, '', { text: '#fff', ground: '#ffffff1a' });
  const place = project.location || project.address || project.province;
  return html`<div class="banner">
<div class="kicker">${company} · Project Deep-Dive Report</div>
<h1>${project.name}</h1>
<div>${clientOf(project) || 'Client'}${place && ` · ${place}`}</div>
<div class="facts">${statusPill(project.status)}${healthPill(project.health)}<span>Trade: ${tradeOf(project) || '—'}</span><span>Dates: ${day(project.start_date)} → ${day(project.end_date)}</span></div>
${cardRow(tile('Contract Value', money(contract)), tile('% Complete', complete), tile('CPI', cpiText), tile('Forecast (EAC)', money(forecast)))}
</div>
<div class="prepared"><span>Prepared by ${company}</span><span>${reportDate}</span></div>
<div class="contents"><h3>Report contents</h3>${block.list(CONTENTS, true)}</div>`;
};

export const renderExecutiveSummary: Section = report => {
  const { financials, money } = report;
  const { contract, hasBudget, bac, revised, forecast, cpi, cpiText, complete } = headlineFigures(report);
  // The forecast includes change orders, so it is compared with the revised budget.
  const vac = revised - forecast;
  const missing = [
    !hasBudget && 'No budget is set: the forecast and its variance cannot be relied on.',
    contract === 0 && 'No contract value is set.',
  ]
    .filter(Boolean)
    .join(' ');
  const source = financials.originalBudget > 0 ? 'budget lines' : hasBudget ? 'project record' : 'contract value';
  const changes = `${isGain(financials.totalCOAmount) ? '+' : ''}${money(financials.totalCOAmount)} from ${plural(financials.approvedCOCount, 'approved CO')}`;
  return html`${[
    reportSectionHeading('Executive Summary', 'Status as of report date'),
    missing && html`<p class="missing">${missing}</p>`,
    cardRow(
      reportKpiCard('Contract Value', money(contract), 'Signed contract amount', COLOURS.blue),
      reportKpiCard('Original Budget (BAC)', money(bac), `From ${source}`),
      reportKpiCard('Revised Budget', money(revised), financials.approvedCOCount > 0 ? changes : 'No approved COs'),
      reportKpiCard(
        'Actual Cost (AC)',
        money(financials.actualCost),
        financials.actualCost === 0 ? 'No approved cost entries yet' : 'From approved cost entries + invoices',
      ),
    ),
    cardRow(
      isGain(vac)
        ? reportKpiCard('Forecast at Completion', money(forecast), 'Within budget', COLOURS.violet)
        : reportKpiCard('Forecast at Completion', money(forecast), `Overrun ${money(-vac)}`, { ...COLOURS.violet, text: COLOURS.red.text }),
      reportKpiCard('VAC', money(vac), isGain(vac) ? 'Expected saving' : 'Expected overrun', gainColours(vac)),
      reportKpiCard('CPI', cpiText, 'EV ÷ AC (>1 = efficient)', { ...COLOURS.plain, text: COLOURS[num(cpi) >= 1 ? 'green' : 'red'].text }),
      reportKpiCard('% Complete', complete, 'BAC-weighted'),
    ),
  ]}`;
};

export const renderEvmDashboard: Section = ({ project, financials, currency }) => {
  const budget = projectBudget(project, financials.originalBudget);
  const bars: [label: string, value: number, color: string][] = [
    ['Original', budget, '#3b82f6'],
    ['Revised', budget + financials.totalCOAmount, '#0ea5e9'],
    ['PV', financials.pv, '#7c3aed'],
    ['EV', financials.ev, '#16a34a'],
    ['AC', financials.actualCost, '#dc2626'],
    ['EAC', financials.forecastCost, '#d97706'],
  ];
  if (bars.every(([, value]) => value === 0)) return false;
  const groups = bars.map(([label, value, color]) => ({ label, values: [{ value, color }] }));
  return html`${reportSectionHeading('EVM Dashboard', 'Earned Value Management snapshot')}${groupedBarSvg(groups, { ...CHART_SIZE, currency })}`;
};
