import { Camera, Printer, RefreshCw } from 'lucide-react';
import { useMemo, useRef, useState } from 'react';
import { api } from '../../api.ts';
import {
  ActionButton,
  deliver,
  FormField,
  Heading,
  type Project,
  ReadFailure,
  Select,
  Skeleton,
  svgToDataURL,
  useAppContext,
  useBusy,
  useReads,
} from '../../kit/index.ts';
import { useProjectFinancials } from '../../shared/cost/financials.ts';
import { CashFlowPanel } from './cash-flow.tsx';
import { periodRows } from './cash-flow-periods.ts';
import { HelpPanel } from './help.tsx';
import { HeadlineCards, LiveMetrics, ScopePerformance } from './metrics.tsx';
import { evmReport } from './print.ts';
import { viewOf } from './rules.ts';
import { SCurvePanel } from './s-curve.tsx';
import { autoReconcile, recordSnapshot } from './snapshots.tsx';
import { IndexTiles, PredictiveForecast } from './tiles.tsx';
import './performance.css';

const READS = { snapshots: api.getEvmSnapshots, cashFlow: api.getCashflow };
const NONE: never[] = [];

function ViewBar({ scopes, scope = '', onChange }: { scopes: readonly string[]; scope?: string; onChange: (scope: string) => void }) {
  return (
    <div className="line view-bar">
      <FormField label="View:">
        <Select value={scope} onChange={event => onChange(event.target.value)}>
          <option value="">Overall Project</option>
          {scopes.map(name => (
            <option key={name} value={name}>
              Scope: {name}
            </option>
          ))}
        </Select>
      </FormField>
      <span className="quiet">
        {scope ? `Filtered to "${scope}" — every tile below reflects this scope` : 'Rolled-up EVM across every scope'}
      </span>
      {scope && (
        <button type="button" className="link" onClick={() => onChange('')}>
          ← back to overall
        </button>
      )}
    </div>
  );
}

function Dashboard({ project }: { project: Project }) {
  const { settings, mayWrite } = useAppContext();
  const financials = useProjectFinancials();
  const history = useReads(READS, project.id);
  const { snapshots = NONE } = history;
  const cashFlow = useMemo(() => periodRows(history.cashFlow), [history.cashFlow]);
  const scopes = useMemo(() => financials.scopeEVM.map(row => row.scope).sort((a, b) => a.localeCompare(b)), [financials.scopeEVM]);
  const [scope, setScope] = useState('');
  const view = viewOf(financials, scope);
  // One flag for both buttons: either may write today's snapshot.
  const [run, busy] = useBusy((action: () => Promise<void>) => action());
  const screen = useRef<HTMLDivElement>(null);

  const print = () => {
    const picture = (panel: string) => svgToDataURL(screen.current?.querySelector<SVGElement>(`${panel} .drawing svg`));
    const charts = { sCurve: picture('.s-curve'), cashFlow: picture('.cash-flow-chart') };
    return deliver(evmReport({ project, settings, financials, view, cashFlow, charts }), 'preview');
  };
  const error = financials.error ?? history.error;
  const loading = financials.loading || history.loading;
  const hasFigures = !loading && !financials.error;
  return (
    <div ref={screen} className="screen performance" data-print-area>
      <Heading title="Performance — EVM Dashboard">
        {mayWrite && (
          <>
            <ActionButton
              tone="main"
              icon={<Camera />}
              label={busy ? 'Saving…' : 'Record Snapshot'}
              disabled={busy || !hasFigures || financials.bac === 0}
              run={() => run(() => recordSnapshot(project.id, financials, snapshots))}
            />
            <ActionButton
              icon={<RefreshCw />}
              label={busy ? 'Reconciling…' : 'Auto-reconcile EVM'}
              hint="Recompute BAC/PV/EV/AC from estimate + cost_entries and save a new snapshot"
              disabled={busy}
              run={() => run(() => autoReconcile(project.id))}
            />
          </>
        )}
        <ActionButton icon={<Printer />} label="Print EVM" disabled={!hasFigures} run={print} />
      </Heading>
      <ReadFailure error={error} />
      {loading && <Skeleton />}
      {hasFigures && (
        <>
          <HelpPanel projectId={project.id} financials={financials} view={view} />
          <ViewBar scopes={scopes} scope={view.scope} onChange={setScope} />
          <HeadlineCards financials={financials} view={view} />
          <IndexTiles view={view} />
          <PredictiveForecast snapshots={snapshots} view={view} />
          <div className="thirds">
            <LiveMetrics financials={financials} view={view} />
            <SCurvePanel project={project} budget={financials.budget} snapshots={snapshots} view={view} />
          </div>
          <ScopePerformance scopes={financials.scopeEVM} />
        </>
      )}
      {!loading && <CashFlowPanel project={project} rows={cashFlow} />}
    </div>
  );
}

export default function PerformanceDashboard() {
  const { project } = useAppContext();
  return project ? <Dashboard key={project.id} project={project} /> : <p className="screen quiet">Select a project first</p>;
}
