import { daysBetween } from '../../../rules/values/dates.ts';
import { countOf } from '../../../rules/values/values.ts';
import type { Row } from '../../../schema/tables.ts';
import { type Figure, figure } from '../../kit/data/figure.ts';

type Incident = Pick<Row<'safety_incidents'>, 'incident_type' | 'date'>;

const INJURIES: readonly unknown[] = ['First Aid', 'Medical Aid', 'Lost Time', 'Fatality'];

/** Calendar days since the latest injury; a near miss does not start the count again. */
function daysSinceLastIncident(incidents: readonly Incident[], today: Date): number | null {
  const dates = incidents.flatMap(({ incident_type, date }) => (date && INJURIES.includes(incident_type) ? [date] : []));
  return daysBetween(dates.sort().at(-1), today);
}

export function incidentFigures(incidents: readonly Incident[], today: Date): Figure[] {
  const ofType = (type: string) => countOf(incidents, incident => incident.incident_type === type);
  return [
    figure('Total Incidents', incidents.length),
    figure('Lost-Time Injuries', ofType('Lost Time'), { tone: 'red' }),
    figure('Near Misses', ofType('Near Miss'), { tone: 'yellow' }),
    figure('Days Since Last Incident', daysSinceLastIncident(incidents, today) ?? '—', { sub: 'days' }),
  ];
}
