import { ArrowRightLeft, ChartColumn, Hourglass, SlidersHorizontal, TrendingUp, Trophy } from 'lucide-react';
import { recordScreen } from '../../kit/index.ts';
import { BidResultsReport } from './bid-results.tsx';
import { CashFlowReport } from './cash-flow.ts';
import { CustomReportBuilder } from './custom/builder.tsx';
import { JobCostReport } from './job-cost.tsx';
import { ProfitabilityReport } from './profitability.tsx';
import { WipSchedule } from './wip.tsx';
import './reports.css';

const reportTabs = [
  { title: 'Job Cost', line: 'Budget vs actual vs committed', icon: <ChartColumn />, Component: JobCostReport },
  { title: 'WIP', line: 'Work-in-progress schedule', icon: <Hourglass />, Component: WipSchedule },
  { title: 'Cash Flow', line: 'Monthly inflow vs outflow', icon: <ArrowRightLeft />, Component: CashFlowReport },
  { title: 'Profitability', line: 'Margin by project', icon: <TrendingUp />, Component: ProfitabilityReport },
  { title: 'Bid Results', line: 'Win rate, loss reasons', icon: <Trophy />, Component: BidResultsReport },
  { title: 'Custom Builder', line: 'Pick columns + filters', icon: <SlidersHorizontal />, Component: CustomReportBuilder },
];

const Reports = recordScreen({
  title: 'Reports & Analytics',
  line: 'Job cost · WIP · Cash flow · Profitability · Bid results — all printable to PDF',
  tabs: reportTabs.map(({ line, ...tab }) => ({ ...tab, badge: <small>{line}</small> })),
});

export default function ReportsAnalytics() {
  return (
    <div className="reports">
      <Reports />
    </div>
  );
}
