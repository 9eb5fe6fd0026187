import type { RfiImpact } from '../../../contract/documents.ts';
import type { Id } from '../../../contract/operation.ts';
import type { ProjectFinancials } from '../../../rules/cost/earned-value.ts';
import { plural } from '../../../rules/values/text.ts';
import { api } from '../../api.ts';
import { Collapsible, useRead } from '../../kit/index.ts';
import { formatAmount } from '../../shared/cost/formats.ts';
import type { View } from './rules.ts';

const DEFINITIONS = {
  'BAC (Budget at Completion)': 'The revised budget: the budget lines of Cost Control plus approved change orders.',
  'PV (Planned Value)': "The work that should be done by now, going by each scope's dates, else by the schedule or the project's dates.",
  'EV (Earned Value)': 'The work that is done: BAC × the % complete entered in Cost Control.',
  'AC (Actual Cost)': 'What has been spent: the sum of the cost entries.',
  'CPI (Cost Performance)': 'EV ÷ AC. Above 1.0 is good, below 1.0 is bad: a CPI of 0.85 means 85¢ of work for every dollar spent.',
  'SPI (Schedule Performance)': 'EV ÷ PV. Above 1.0 is good, below 1.0 is bad: an SPI of 0.90 means 90% of the planned work is done.',
  'EAC (Estimate at Completion)': 'The predicted total cost. Below BAC it is a saving, above BAC an overrun.',
  'VAC (Variance at Completion)': 'BAC − EAC: the saving or overrun to expect at the end.',
};

function PipelineRisk({ openCount, pendingCostImpact: cost, pendingScheduleDays: days }: RfiImpact) {
  if (openCount === 0 || (cost <= 0 && days <= 0)) return null;
  return (
    <span className="text-yellow">
      ⚠ Pipeline risk from {plural(openCount, 'open RFI')}:&nbsp;
      {cost > 0 && (
        <>
          cost impact <b>{formatAmount(cost)}</b>
        </>
      )}
      {cost > 0 && days > 0 && ' · '}
      {days > 0 && (
        <>
          schedule slip <b>+{days}d</b>
        </>
      )}
      &nbsp;— not yet in EAC / end date until converted to CO / schedule change
    </span>
  );
}

export function HelpPanel({ projectId, financials, view }: { projectId: Id; financials: ProjectFinancials; view: View }) {
  const { data: rfis } = useRead(api.getRFIImpactRollup, projectId);
  const { approvedCOCount, pvSource, pvDiagnostics } = financials;
  return (
    <Collapsible className="no-print" summary={<b>How to read this dashboard</b>}>
      <dl className="definitions">
        {Object.entries(DEFINITIONS).map(([term, meaning]) => (
          <div key={term}>
            <dt className="strong">{term}</dt>
            <dd className="quiet">{meaning}</dd>
          </div>
        ))}
      </dl>
      <p className="notes quiet small">
        <span>All values update automatically — no manual entry needed on this page</span>
        {approvedCOCount > 0 && <span>{plural(approvedCOCount, 'approved CO')} included in BAC</span>}
        {pvSource !== 'none' && (
          <span>
            PV source: <b>{pvSource}</b>
          </span>
        )}
        {view.pv === 0 && pvDiagnostics.reason && <span className="text-yellow">⚠ {pvDiagnostics.reason}</span>}
        {rfis && <PipelineRisk {...rfis} />}
      </p>
    </Collapsible>
  );
}
