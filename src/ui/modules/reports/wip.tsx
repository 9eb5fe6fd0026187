import { uncostedBillsWarning } from '../../../rules/reports/counting.ts';
import { missingFromWip, type Wip, wipOfRecords } from '../../../rules/reports/wip.ts';
import { formatPct1, formatMoneyShort as money } from '../../../rules/values/money.ts';
import { percentShare } from '../../../rules/values/values.ts';
import { api } from '../../api.ts';
import {
  Card,
  type Figure,
  type Formula,
  figure,
  formulaPanel,
  html,
  ProgressBar,
  printedTable,
  type ReportSection,
  report,
  type Tone,
} from '../../kit/index.ts';
import { gainTone, isGain, marginTone, openTone } from '../../shared/reports/tones.ts';
import { generatedToday } from './columns.ts';

const completion = (wip: Wip) => formatPct1(wip.pctComplete * 100);

const cards = (wip: Wip): Figure[] => [
  figure('Original Contract', money(wip.contractValue), { tone: 'blue', sub: 'From project record' }),
  figure('Approved COs', money(wip.approvedCOs), { tone: 'yellow', sub: 'Adds to contract & budget' }),
  figure('Adjusted Contract', money(wip.adjustedContract), { tone: 'purple', sub: 'Contract + Approved COs' }),
  figure('Estimated Cost (ECAC)', money(wip.ecac), { tone: 'blue', sub: 'Budget + COs, or cost if higher' }),
  figure('Cost to Date', money(wip.costToDate), { tone: 'yellow', sub: 'From approved cost entries' }),
  figure('% Complete', completion(wip), { tone: 'purple', sub: 'Cost-based' }),
  figure('Earned Revenue', money(wip.earnedRevenue), { tone: 'green', sub: 'Adj. Contract × %' }),
  figure('Cost to Complete (ETC)', money(wip.etc), { tone: 'yellow', sub: 'ECAC − Cost to Date' }),
  figure('Billed to Date', money(wip.billedToDate), { tone: 'blue', sub: 'Progress claims to owner' }),
  figure('Received', money(wip.billedPaid), {
    tone: 'green',
    sub: wip.billedToDate > 0 ? `${formatPct1(percentShare(wip.billedPaid, wip.billedToDate))} collected` : undefined,
  }),
  figure('Accounts Receivable', money(wip.accountsReceivable), { tone: openTone(wip.accountsReceivable), sub: 'Billed minus received' }),
  isGain(wip.overUnderBilling)
    ? figure('Over-Billing', money(wip.overUnderBilling), { tone: 'green', sub: 'Billed > Earned · cash positive' })
    : figure('Under-Billing', money(-wip.overUnderBilling), { tone: 'red', sub: 'Costs in excess of billings · cash drag' }),
  figure('Backlog', money(wip.backlog), { tone: 'blue', sub: 'Adj. Contract − Billed' }),
  figure('Gross Profit Forecast', money(wip.grossProfitForecast), {
    tone: gainTone(wip.grossProfitForecast),
    sub: formatPct1(wip.marginAtCompletion),
  }),
  figure('GP Earned-to-Date', money(wip.grossProfitToDate), { tone: gainTone(wip.grossProfitToDate), sub: formatPct1(wip.marginToDate) }),
  figure('Margin at Completion', formatPct1(wip.marginAtCompletion), { tone: marginTone(wip.marginAtCompletion) }),
];

const completionBar = (wip: Wip): ReportSection => ({
  screen: (
    <Card title="Project Completion (Cost-based)">
      <div className="bar-with-labels scale">
        <ProgressBar percent={wip.pctComplete * 100} label="Project completion" />
        <span className="quiet">0%</span>
        <strong>{completion(wip)} complete</strong>
        <span className="quiet">100%</span>
      </div>
    </Card>
  ),
});

const formulas = (wip: Wip): Formula[] => [
  {
    label: 'Adjusted Contract',
    formula: 'Original Contract + Approved Change Orders',
    inputs: {
      'Original Contract': money(wip.contractValue),
      'Approved COs': money(wip.approvedCOs),
      '= Adjusted': money(wip.adjustedContract),
    },
    note: 'The revenue ceiling: what can be billed to the owner, approved scope changes included.',
  },
  {
    label: 'ECAC — Estimated Cost at Completion',
    formula: 'Original Budget + Approved Change Orders, or Cost-to-Date if higher',
    inputs: {
      'Original Budget': money(wip.originalBudget),
      'Approved COs': money(wip.approvedCOs),
      'Cost-to-Date': money(wip.costToDate),
      '= ECAC': money(wip.ecac),
    },
    note: 'The total cost expected by closeout. Change orders adjust it, so deductions lower it. It is never below what is spent already.',
  },
  {
    label: '% Complete (Cost-based)',
    formula: 'Cost-to-Date ÷ (Original Budget + Approved Change Orders), at most 100%',
    inputs: {
      'Cost-to-Date': money(wip.costToDate),
      'Original Budget + COs': money(wip.originalBudget + wip.approvedCOs),
      '= % Complete': completion(wip),
    },
    note: 'The same input that PMBOK uses. It follows the revenue earned more closely than a schedule-based percent.',
  },
  {
    label: 'Earned Revenue',
    formula: 'Adjusted Contract × % Complete',
    inputs: {
      'Adjusted Contract': money(wip.adjustedContract),
      '% Complete': completion(wip),
      '= Earned Revenue': money(wip.earnedRevenue),
    },
    note: 'The revenue earned by the cut-off date, whatever has been billed.',
  },
  {
    label: 'Over / Under Billing',
    formula: 'Total Billed − Earned Revenue',
    inputs: {
      'Total Billed (AR)': money(wip.billedToDate),
      'Earned Revenue': money(wip.earnedRevenue),
      '= Over/Under': money(wip.overUnderBilling),
    },
    note: 'Positive: billed ahead of the work, a cash advance. Negative: costs in excess of billings, a cash drag.',
  },
  {
    label: 'Backlog',
    formula: 'Adjusted Contract − Total Billed',
    inputs: { 'Adjusted Contract': money(wip.adjustedContract), 'Total Billed': money(wip.billedToDate), '= Backlog': money(wip.backlog) },
    note: 'The revenue left to bill on the contract. Pending change orders are not in it.',
  },
  {
    label: 'Gross Profit Forecast',
    formula: 'Adjusted Contract − ECAC',
    inputs: {
      'Adjusted Contract': money(wip.adjustedContract),
      ECAC: money(wip.ecac),
      '= GP Forecast': money(wip.grossProfitForecast),
      'Margin %': formatPct1(wip.marginAtCompletion),
    },
    note: 'What the project makes at closeout if today’s forecast holds. A negative value is a loss at completion.',
  },
  {
    label: 'GP Earned-to-Date',
    formula: 'Earned Revenue − Cost-to-Date',
    inputs: {
      'Earned Revenue': money(wip.earnedRevenue),
      'Cost-to-Date': money(wip.costToDate),
      '= GP to Date': money(wip.grossProfitToDate),
      'Margin to Date': formatPct1(wip.marginToDate),
    },
    note: 'The profit recognised so far under percentage-of-completion accounting.',
  },
];

const METHOD = {
  lead: 'Method:',
  text: 'Percentage-of-completion (cost-based) per ASC 606 / IAS 11. Change-order signs follow the type field: Deduction, Deletion and Credit lower both the adjusted contract and the budget by the same amount, so the margin stays intact.',
};

interface Item {
  label: string;
  text: string;
  tone?: Tone;
  isSum?: true;
}

const item = (label: string, amount: number): Item => ({ label, text: money(amount) });
const sum = (label: string, amount: number): Item => ({ ...item(label, amount), isSum: true });
const signed = (label: string, amount: number): Item => ({ ...item(label, amount), tone: gainTone(amount) });

const printedItems = (title: string, rows: Item[]): ReportSection => ({
  paper: () =>
    html`<h2>${title}</h2>${printedTable({
      columns: [
        { key: 'label', label: 'Item' },
        { key: 'text', label: 'Amount', align: 'right', tone: row => row.tone },
      ],
      rows,
      rowClass: row => row.isSum && 'total',
    })}`,
});

const printedSchedule = (wip: Wip): ReportSection[] => [
  printedItems('Contract & Budget', [
    item('Original Contract Value', wip.contractValue),
    item('Approved Change Orders', wip.approvedCOs),
    sum('Adjusted Contract Value', wip.adjustedContract),
    item('Original Budget (Estimated Cost)', wip.originalBudget),
    item('Approved Budget COs', wip.approvedCOs),
    sum('Estimated Cost at Completion (ECAC, at least Cost to Date)', wip.ecac),
  ]),
  printedItems('Progress & Cost', [
    item('Cost to Date', wip.costToDate),
    item('Estimated Cost to Complete (ETC)', wip.etc),
    { label: '% Complete (cost-based)', text: completion(wip) },
    item('Earned Revenue (Adj. Contract × % Complete)', wip.earnedRevenue),
  ]),
  printedItems('Billing & Cash', [
    item('Total Billed to Owner', wip.billedToDate),
    item('Total Received', wip.billedPaid),
    item('Accounts Receivable', wip.accountsReceivable),
    signed('Over / (Under) Billing', wip.overUnderBilling),
    item('Remaining Backlog (Adj. Contract − Billed)', wip.backlog),
  ]),
  printedItems('Profitability', [
    signed('Gross Profit Forecast (Adj. Contract − ECAC)', wip.grossProfitForecast),
    { label: 'Margin at Completion', text: formatPct1(wip.marginAtCompletion) },
    signed('Gross Profit Earned-to-Date', wip.grossProfitToDate),
    { label: 'Margin to Date', text: formatPct1(wip.marginToDate) },
  ]),
];

export const WipSchedule = report(
  {
    budget: api.getBudget,
    costEntries: api.getActualCostsByLine,
    changeOrders: api.getChangeOrders,
    claims: api.getProgressClaims,
    settlements: api.getSettlements,
    releases: api.getHoldbackReleases,
    uncostedBills: api.getUncostedBills,
  },
  (records, project) => ({ ...wipOfRecords(records, project), name: project.name, uncostedBills: records.uncostedBills }),
  {
    title: 'Work-in-Progress (WIP) Schedule',
    line: ({ name }) => `${name} · Percentage-of-completion (cost-based)`,
    texts: { loading: 'Loading WIP data…', notLoaded: 'Could not load WIP data', noProject: 'Select a project to view the WIP Report' },
    missing: wip => [...missingFromWip(wip), ...uncostedBillsWarning(wip.uncostedBills)],
    cards,
    sections: wip => [completionBar(wip), formulaPanel(formulas(wip), METHOD), ...printedSchedule(wip)],
    paper: ({ name }) => ({
      title: `WIP Schedule — ${name}`,
      heading: `Work-in-Progress (WIP) Schedule — ${name}`,
      line: `${generatedToday()} · Status as of report date`,
    }),
  },
);
