import { countOf, num, sumOf, wholePercent } from '../../../rules/values/values.ts';
import type { Row } from '../../../schema/tables.ts';
import { type Figure, figure } from '../../kit/data/figure.ts';

type Inspection = Partial<Row<'quality_inspections'>>;
type Ncr = Partial<Row<'ncrs'>>;

export const isFinished = ({ status }: Ncr): boolean => status === 'Closed' || status === 'Voided';

export function inspectionFigures(inspections: readonly Inspection[]): Figure[] {
  const total = inspections.length;
  const passed = countOf(inspections, ({ result }) => result === 'Pass');
  const scores = sumOf(inspections, ({ score }) => num(score));
  return [
    figure('Total Inspections', total),
    figure('Pass Rate', `${wholePercent(passed, total)}%`, { tone: 'green' }),
    figure('Open Deficiencies', total - passed, { tone: 'red' }),
    figure('Avg Score', `${total && Math.round(scores / total)}%`),
  ];
}

export function ncrFigures(ncrs: readonly Ncr[]): Figure[] {
  const open = ncrs.filter(ncr => !isFinished(ncr));
  const critical = countOf(open, ({ severity }) => severity === 'Critical');
  return [
    figure('Total NCRs', ncrs.length),
    figure('Open NCRs', open.length, { tone: 'yellow' }),
    figure('Critical Open', critical, { tone: 'red' }),
    figure('Closed NCRs', ncrs.length - open.length, { tone: 'green' }),
  ];
}
