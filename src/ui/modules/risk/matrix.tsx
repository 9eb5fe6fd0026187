import { Fragment } from 'react';
import { plural } from '../../../rules/values/text.ts';
import { Badge, Collapsible } from '../../kit/index.ts';
import { IMPACT_LABELS, PROBABILITY_LABELS, RISK_LEVELS } from './choices.ts';
import { isOpenRisk, type Risk, riskLevelForScore } from './rules.ts';

const RATINGS = [1, 2, 3, 4, 5];

function MatrixCell({ probability, impact, risks }: { probability: number; impact: number; risks: readonly Risk[] }) {
  const here = risks.filter(risk => risk.probability === probability && risk.impact === impact);
  return (
    <span
      className={`cell tone-${RISK_LEVELS.tone(riskLevelForScore(probability * impact))}`}
      role="img"
      aria-label={`${PROBABILITY_LABELS[probability - 1]}, ${IMPACT_LABELS[impact - 1]}: ${plural(here.length, 'risk')}`}
      title={here.map(risk => risk.description).join(', ')}
    >
      {here.map(risk => (
        <i key={risk.id} />
      ))}
    </span>
  );
}

/** A dot for each open risk, by probability and impact. */
export function RiskMatrix({ risks }: { risks: readonly Risk[] }) {
  const open = risks.filter(isOpenRisk);
  return (
    <Collapsible defaultOpen summary={<strong>5×5 Risk Matrix</strong>}>
      <div className="risk-matrix">
        <span className="impact">← Impact →</span>
        <div className="grid">
          {RATINGS.toReversed().map(impact => (
            <Fragment key={impact}>
              <span className="rating">{IMPACT_LABELS[impact - 1]}</span>
              {RATINGS.map(probability => (
                <MatrixCell key={probability} probability={probability} impact={impact} risks={open} />
              ))}
            </Fragment>
          ))}
          <span />
          {PROBABILITY_LABELS.map(label => (
            <span key={label}>{label}</span>
          ))}
          <span className="probability">← Probability →</span>
        </div>
        <div className="stack">
          {RISK_LEVELS.options.toReversed().map(({ label, tone }) => (
            <Badge key={label} tone={tone}>
              {label}
            </Badge>
          ))}
        </div>
      </div>
    </Collapsible>
  );
}
