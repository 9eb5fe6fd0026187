import { useMemo } from 'react';
import { calcEVM, type EvmMetrics } from '../../../../rules/cost/earned-value.ts';
import { clientOf } from '../../../../rules/projects/projects.ts';
import { num } from '../../../../rules/values/values.ts';
import { api } from '../../../api.ts';
import { Banner, Chart, EmptyState, Figures, type Project, ReportNote, StatCard, useAppContext, useRead } from '../../../kit/index.ts';
import { useProjectFinancials } from '../../../shared/cost/financials.ts';
import { money } from '../formats.ts';
import { AnalyticsCard, ChartNote, PieBreakdown, ProjectDot, ReadFailure, RefreshButton } from '../pieces.tsx';
import { CashSnapshotCard } from './cash-snapshot.tsx';
import { budgetCards, cashSnapshot, costsByCategory, metricTiles, RADAR_RADIUS, radarScores, scopeViews } from './rules.ts';
import { ScopeComparison, ScopeProgress, VarianceSummary } from './scope-cards.tsx';

const EvmCard = ({ metrics, pctComplete }: { metrics: EvmMetrics; pctComplete: number }) => (
  <AnalyticsCard title="Earned Value Management (EVM) — Key Metrics" subtitle="PMBOK-based cost & schedule performance indicators">
    <div className="metrics">
      <div className="metric-tiles">
        {metricTiles(metrics).map(({ hint, ...tile }) => (
          <div key={tile.label} title={hint}>
            <StatCard {...tile} />
          </div>
        ))}
      </div>
      <Chart
        bare
        kind="radar"
        title="Performance against target"
        height={220}
        rows={radarScores(metrics, pctComplete)}
        series={[
          { key: 'score', label: 'Score', colour: '#2563eb' },
          { key: 'target', label: 'Target', colour: '#16a34a', dashed: true },
        ]}
        axis={{ max: RADAR_RADIUS }}
      />
    </div>
    <ChartNote>Blue polygon = actual performance. Green dashed = target (1.0). Larger polygon = better performance.</ChartNote>
  </AnalyticsCard>
);

function ProjectAnalytics({ project }: { project: Project }) {
  const model = useProjectFinancials();
  const claims = useRead(api.getProgressClaims, project.id);
  const scopes = useMemo(() => scopeViews(model.divisionSummary), [model.divisionSummary]);
  const categories = useMemo(() => costsByCategory(model.costEntries), [model.costEntries]);
  const snapshot = useMemo(() => claims.data && cashSnapshot(claims.data, model.invoices), [claims.data, model.invoices]);
  const contract = num(project.contract_value);

  const error = model.error || claims.error;
  if (error) return <ReadFailure title="Failed to load project analytics." error={error} />;
  if (model.loading || !snapshot) return <ReportNote>Loading project data…</ReportNote>;
  if (model.budget.length === 0 && model.bac === 0 && model.actualCost === 0) {
    return (
      <EmptyState
        title={`No cost data yet for ${project.name}`}
        message="Push a budget from Estimating, or add cost entries in Cost Control, to start seeing analytics."
      />
    );
  }
  return (
    <>
      <header className="spread">
        <div>
          <h2>
            <ProjectDot colour={project.colour_code} />
            {project.name}
          </h2>
          <p className="quiet">{[clientOf(project), project.type, project.province, project.status].join(' · ')}</p>
        </div>
        <RefreshButton />
      </header>
      {model.originalBudget <= 0 && contract === 0 && (
        <Banner tone="yellow">
          <span>
            <strong>No budget or contract value set for this project.</strong> Push an estimate from Estimating, or add budget lines in Cost
            Control, to populate EVM metrics.
          </span>
        </Banner>
      )}
      <Figures of={budgetCards(model, contract)} />
      <EvmCard metrics={calcEVM(model)} pctComplete={model.pctComplete} />
      <div className="cards">
        <ScopeComparison rows={scopes.comparison} />
        <ScopeProgress rows={scopes.progress} />
      </div>
      <div className="cards">
        <AnalyticsCard title="Cost Breakdown by Category" subtitle="From cost entries — where money is going">
          <PieBreakdown
            slices={categories}
            heads={['Category', '$', '%']}
            as={money}
            tooltip={slice => `${money(slice.value)} (${slice.pct}%)`}
            empty="No cost entries recorded yet."
          />
          <ChartNote>Direct & indirect = Actual Cost (AC) for EVM. Subcontract & PO = Committed costs.</ChartNote>
        </AnalyticsCard>
        <CashSnapshotCard snapshot={snapshot} />
      </div>
      <VarianceSummary rows={scopes.variance} model={model} />
    </>
  );
}

export function ProjectAnalyticsTab() {
  const project = useAppContext(context => context.project);
  if (!project) return <EmptyState title="No project selected" message="Select a project from Project Setup to view its analytics." />;
  return <ProjectAnalytics project={project} />;
}
