import { daysUntil, mediumDate } from '../../../rules/values/dates.ts';
import { Badge } from '../../kit/index.ts';
import { coverBand, type Expiry, expiryStatus } from './rules.ts';

export function ExpiryDateCell({ date }: { date: Expiry }) {
  if (!date) return <span className="quiet">Not set</span>;
  const today = new Date();
  const days = daysUntil(date, today);
  if (days === null) return date;
  const isCurrent = coverBand(date, today) === 'later';
  return (
    <span className={`text-${expiryStatus(date, today).tone} ${isCurrent ? '' : 'strong'}`}>
      {mediumDate(date.slice(0, 10))} <span className={isCurrent ? 'quiet' : undefined}>({days < 0 ? `${-days}d ago` : `+${days}d`})</span>
    </span>
  );
}

export function ExpiryStatusBadge({ date }: { date: Expiry }) {
  const { label, tone } = expiryStatus(date, new Date());
  return <Badge tone={tone}>{label}</Badge>;
}
