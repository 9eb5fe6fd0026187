import { monthKey, storedMoment, toIsoDate } from '../../../rules/values/dates.ts';
import { countOf, num, sumOf } from '../../../rules/values/values.ts';
import type { Row } from '../../../schema/tables.ts';
import { band } from '../../kit/data/choices.ts';
import { type Figure, figure } from '../../kit/data/figure.ts';

export type Risk = Row<'risks'>;
type Rated = Partial<Risk>;

const HIGH = 10;

export const riskLevelForScore = (score: number): string =>
  band(
    score,
    [
      [15, 'Critical'],
      [HIGH, 'High'],
      [5, 'Medium'],
    ],
    'Low',
  );

export const ratedScore = (risk: Rated): number => num(risk.probability) * num(risk.impact);

/** Prefers the stored score: an import or an older version may have set one that is not probability × impact. */
export const effectiveRiskScore = (risk: Rated): number => (num(risk.risk_score) > 0 ? num(risk.risk_score) : ratedScore(risk));

export const isOpenRisk = ({ status }: Rated): boolean => status !== 'Closed' && status !== 'Accepted';

export function riskFigures(risks: readonly Rated[], today: Date): Figure[] {
  const scores = risks.filter(isOpenRisk).map(effectiveRiskScore);
  const isThisMonth = (saved: Rated['updated_at']) => monthKey(toIsoDate(storedMoment(saved))) === monthKey(toIsoDate(today));
  const mitigated = countOf(risks, risk => risk.status === 'Mitigated' && isThisMonth(risk.updated_at));
  const high = countOf(scores, score => score >= HIGH);
  const total = sumOf(scores, score => score);
  return [
    figure('Total Risks', risks.length),
    figure('High / Critical', high, { tone: 'red' }),
    figure('Mitigated This Month', mitigated, { tone: 'green' }),
    figure('Risk Score (unmitigated)', total, { sub: 'Sum of P×I' }),
  ];
}
