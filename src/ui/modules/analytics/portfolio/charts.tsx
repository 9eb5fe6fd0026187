import { TriangleAlert } from 'lucide-react';
import { useMemo } from 'react';
import { clientOf } from '../../../../rules/projects/projects.ts';
import { compactMoney } from '../../../../rules/values/money.ts';
import { plural } from '../../../../rules/values/text.ts';
import { Badge, Chart, EmptyState, ReportNote } from '../../../kit/index.ts';
import { formatAmount } from '../../../shared/cost/formats.ts';
import { isGain } from '../../../shared/reports/tones.ts';
import { shortLabel, signedMoney } from '../formats.ts';
import { AnalyticsCard, ChartNote, PieBreakdown, ProgressChart } from '../pieces.tsx';
import { type PortfolioRecord, portfolioCharts } from './rules.ts';

/** The pixels that a project takes along an axis, so that its name can be read. */
const ROOM_PER_PROJECT = 26;
const MOST_NAMED_WITHOUT_BUDGET = 12;

const heightFor = (rows: readonly unknown[]) => Math.max(160, ROOM_PER_PROJECT * rows.length);

const ContractChart = ({ rows }: { rows: PortfolioRecord[] }) => (
  <AnalyticsCard title="Contract Value vs Budget — Per Project" subtitle={`${plural(rows.length, 'project')} · sorted by contract`}>
    <div className="chart-scroll">
      <div style={{ minWidth: ROOM_PER_PROJECT * rows.length }}>
        <Chart
          bare
          kind="bar"
          title="Contract value and budget"
          height={Math.max(240, Math.min(420, 200 + 10 * rows.length))}
          rows={rows}
          series={[
            { key: 'contract_value', label: 'Contract', colour: '#2563eb' },
            { key: 'budget', label: 'Budget', colour: '#f97316' },
          ]}
          axis={{ as: compactMoney, short: shortLabel, slant: 45 }}
          tooltip={{
            lines: row => [
              [row.name, clientOf(row)].filter(Boolean).join(' — '),
              `Contract: ${formatAmount(row.contract_value)}`,
              `Budget: ${formatAmount(row.budget)}`,
            ],
          }}
          empty="No projects with contract or budget values yet."
        />
      </div>
    </div>
    <ChartNote>
      Blue is what the customer pays, orange the budget rolled up from the MasterFormat budget lines. A tall blue bar over a short orange
      one means a high margin; the reverse means a risk of overspending.
    </ChartNote>
  </AnalyticsCard>
);

const VarianceChart = ({ rows, withoutBudget }: { rows: PortfolioRecord[]; withoutBudget: PortfolioRecord[] }) => (
  <AnalyticsCard title="Contract vs Budget Variance" subtitle="Green = contract > budget | Red = underpriced">
    {rows.length === 0 ? (
      <EmptyState
        title="No projects with a pushed budget yet."
        message="Push an estimate from Estimating, or add budget lines in Cost Control, to see variance."
      />
    ) : (
      <div className="chart-scroll">
        <Chart
          bare
          kind="horizontal"
          title="Contract less budget"
          height={heightFor(rows)}
          rows={rows}
          series={[{ key: 'variance', label: 'Variance', colour: row => (isGain(row.variance) ? '#16a34a' : '#dc2626') }]}
          axis={{ as: compactMoney, short: shortLabel }}
          reference={{ value: 0 }}
          tooltip={{ lines: row => [row.name, signedMoney(row.variance)] }}
        />
      </div>
    )}
    {withoutBudget.length > 0 && (
      <>
        <strong className="named text-yellow">
          <TriangleAlert aria-hidden="true" /> {plural(withoutBudget.length, 'project')} with contract value but no budget pushed
        </strong>
        <div className="line">
          {withoutBudget.slice(0, MOST_NAMED_WITHOUT_BUDGET).map(({ id, name }) => (
            <Badge key={id} tone="yellow">
              {name}
            </Badge>
          ))}
        </div>
        <ChartNote>Variance can't be calculated without a budget — push estimate or add lines in Cost Control.</ChartNote>
      </>
    )}
  </AnalyticsCard>
);

export function PortfolioCharts({ records }: { records: PortfolioRecord[] }) {
  const charts = useMemo(() => portfolioCharts(records), [records]);
  return (
    <>
      <div className="cards">
        <AnalyticsCard title="Status Distribution" subtitle="By project count">
          <PieBreakdown slices={charts.statuses} heads={['Status', 'Count', '%']} />
        </AnalyticsCard>
        <AnalyticsCard title="Health Overview" subtitle="All projects · health flag">
          <PieBreakdown ring slices={charts.health} heads={['Health', 'Count']} />
        </AnalyticsCard>
        <AnalyticsCard title="Portfolio Mix by Type" subtitle="Contract value share">
          <PieBreakdown slices={charts.types} heads={['Type', 'Value', '%']} as={formatAmount} />
        </AnalyticsCard>
      </div>
      <div className="cards wide-first">
        <ContractChart rows={charts.contracts} />
        <AnalyticsCard title="Projects by Province" subtitle="Number per province">
          <Chart
            bare
            kind="bar"
            title="Projects by province"
            height={220}
            rows={charts.provinces}
            series={[{ key: 'value', label: 'Projects', colour: row => row.fill }]}
            axis={{ whole: true }}
            tooltip={{ lines: row => [`${row.name}: ${plural(row.value, 'project')}`] }}
          />
        </AnalyticsCard>
      </div>
      <div className="cards">
        <AnalyticsCard
          title="Progress % — Working Projects"
          subtitle="Planning · Tender · Active · On-Hold · Colour: green ≥75%, blue ≥40%, amber <40%"
        >
          {charts.progress.length === 0 ? (
            <ReportNote>No working projects (all completed or cancelled)</ReportNote>
          ) : (
            <div className="chart-scroll">
              <ProgressChart rows={charts.progress} height={heightFor(charts.progress)} short={shortLabel} />
            </div>
          )}
        </AnalyticsCard>
        <VarianceChart rows={charts.variances} withoutBudget={charts.withoutBudget} />
      </div>
    </>
  );
}
