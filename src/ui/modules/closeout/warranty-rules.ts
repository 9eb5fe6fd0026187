import { deadlineBands, dueBand } from '../../../rules/law/deadlines.ts';
import { parseIsoDate } from '../../../rules/values/dates.ts';
import type { Row } from '../../../schema/tables.ts';

type Warranty = Partial<Row<'warranties'>>;

/** Only an active warranty runs out. */
export const warrantyBand = ({ status, end_date }: Warranty, today: Date) =>
  status === 'Active' ? dueBand(end_date, today, deadlineBands.warranties) : null;

/** In whole months: "11 mo", "1yr", "2y 6mo". */
export function formatWarrantyDuration({ start_date, end_date }: Warranty): string {
  const [start, end] = [parseIsoDate(start_date), parseIsoDate(end_date)];
  if (!start || !end) return '—';
  const months =
    (end.getFullYear() - start.getFullYear()) * 12 + end.getMonth() - start.getMonth() - Number(end.getDate() < start.getDate());
  if (months < 12) return months < 1 ? '< 1 mo' : `${months} mo`;
  const [years, rest] = [Math.floor(months / 12), months % 12];
  return rest > 0 ? `${years}y ${rest}mo` : `${years}${years > 1 ? 'yrs' : 'yr'}`;
}
