import type { ProjectFinancials } from '../../../../rules/cost/earned-value.ts';
import { compactMoney, formatPct1 } from '../../../../rules/values/money.ts';
import { sumOf } from '../../../../rules/values/values.ts';
import { Chart, FigureTable, type ReportColumn, ReportNote } from '../../../kit/index.ts';
import { formatAmount } from '../../../shared/cost/formats.ts';
import { gainTone, isGain } from '../../../shared/reports/tones.ts';
import { progressTone } from '../formats.ts';
import { AnalyticsCard, ChartNote, moneyColumn, ProgressChart, varianceColumn } from '../pieces.tsx';
import type { ScopeTotals } from './rules.ts';

const BARS = [
  { key: 'original', label: 'Original', colour: '#93c5fd' },
  { key: 'actual', label: 'Actual', colour: '#2563eb' },
  { key: 'forecast', label: 'Forecast', colour: '#7c3aed' },
] as const;

export const ScopeComparison = ({ rows }: { rows: ScopeTotals[] }) => (
  <AnalyticsCard title="Budget vs Actual vs Forecast by Scope" subtitle="Grouped by trade scope (EIFS, ACM, Drywall, …)">
    {rows.length === 0 ? (
      <ReportNote>No budget data — set up budget in Cost Control.</ReportNote>
    ) : (
      <>
        <div className="chart-scroll">
          <div style={{ minWidth: 30 * rows.length }}>
            <Chart
              bare
              kind="bar"
              title="Budget, actual cost and forecast"
              rows={rows}
              series={BARS}
              axis={{ as: compactMoney, slant: 40 }}
              tooltip={{ lines: row => [row.name, ...BARS.map(({ key, label }) => `${label}: ${formatAmount(row[key])}`)] }}
            />
          </div>
        </div>
        <div className="short-table">
          <FigureTable
            rows={rows}
            columns={[{ key: 'name', label: 'Scope' }, ...BARS.map(({ key, label }) => moneyColumn<ScopeTotals>(key, label))]}
          />
        </div>
      </>
    )}
    <ChartNote>
      Original (light blue) = planned budget. Actual (blue) = spent to date. Forecast (purple) = estimated at completion.
    </ChartNote>
  </AnalyticsCard>
);

export const ScopeProgress = ({ rows }: { rows: { name: string; value: number }[] }) => (
  <AnalyticsCard title="Scope Progress %" subtitle="Weighted % complete per trade scope">
    {rows.length === 0 ? (
      <ReportNote>No division progress data.</ReportNote>
    ) : (
      <>
        <div className="chart-scroll">
          <ProgressChart rows={rows} height={Math.max(240, 16 * rows.length)} />
        </div>
        <div className="short-table">
          <FigureTable
            rows={rows}
            columns={[
              { key: 'name', label: 'Scope' },
              { key: 'value', label: '% Complete', align: 'right', as: value => `${value}%`, tone: row => progressTone(row.value) },
            ]}
          />
        </div>
      </>
    )}
  </AnalyticsCard>
);

const varianceColumns: ReportColumn<ScopeTotals>[] = [
  { key: 'name', label: 'Scope' },
  { key: 'lines', label: 'Lines', align: 'right' },
  moneyColumn('original', 'Original'),
  moneyColumn('revised', 'Revised'),
  moneyColumn('actual', 'Actual'),
  moneyColumn('forecast', 'Forecast'),
  varianceColumn('variance', 'Variance $'),
  {
    key: 'variancePct',
    label: 'Variance %',
    align: 'right',
    as: percent => `${isGain(Number(percent)) ? '+' : ''}${formatPct1(percent)}`,
    tone: row => gainTone(row.variance),
    total: { as: () => '—' },
  },
];

type Financials = Pick<ProjectFinancials, 'originalBudget' | 'revisedBudget' | 'actualCost' | 'forecastCost'>;

/** The total is the project's, not the columns' sum: it also holds the costs and change orders that match no budget line. */
export function VarianceSummary({ rows, financials }: { rows: ScopeTotals[]; financials: Financials }) {
  const total = {
    lines: sumOf(rows, row => row.lines),
    original: financials.originalBudget,
    revised: financials.revisedBudget,
    actual: financials.actualCost,
    forecast: financials.forecastCost,
    variance: financials.revisedBudget - financials.forecastCost,
    variancePct: 0,
  };
  return (
    <AnalyticsCard title="Budget Variance Summary" subtitle="Revised Budget vs Forecast vs Actual — grouped by Scope">
      {rows.length === 0 ? <ReportNote>No budget data.</ReportNote> : <FigureTable columns={varianceColumns} rows={rows} total={total} />}
    </AnalyticsCard>
  );
}
