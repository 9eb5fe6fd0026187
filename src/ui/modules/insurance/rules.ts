import { deadlineBands, dueBand } from '../../../rules/law/deadlines.ts';
import { isEmail } from '../../../rules/values/text.ts';
import type { Row } from '../../../schema/tables.ts';
import type { Tone } from '../../kit/data/choices.ts';
import { type Figure, figure } from '../../kit/data/figure.ts';

export type Subcontractor = Partial<Row<'subcontractors'>>;
export type Expiry = string | null | undefined;

export const coverBand = (date: Expiry, today: Date) => dueBand(date, today, deadlineBands.cover);

const STATUSES = {
  past: { label: 'Expired', tone: 'red' },
  soon: { label: 'Expiring', tone: 'yellow' },
  later: { label: 'Current', tone: 'green' },
  none: { label: 'Unknown', tone: 'gray' },
} as const;

export const expiryStatus = (date: Expiry, today: Date) => STATUSES[coverBand(date, today) ?? 'none'];

/** The colour of the date that runs out first. */
export function expiryRowTint(dates: readonly Expiry[], today: Date): Tone | undefined {
  const bands = dates.map(date => coverBand(date, today));
  if (bands.includes('past')) return 'red';
  return bands.includes('soon') ? 'yellow' : undefined;
}

export function coiFigures(subs: readonly Subcontractor[], today: Date): Figure[] {
  const isCurrent = (date: Expiry) => (coverBand(date, today) ?? 'past') !== 'past';
  const expiring = subs.filter(sub => [sub.insurance_expiry, sub.wsib_expiry].some(date => coverBand(date, today) === 'soon'));
  return [
    figure('Total Subs', subs.length),
    figure('Insurance Current', subs.filter(sub => isCurrent(sub.insurance_expiry)).length, { tone: 'green' }),
    figure('WSIB Current', subs.filter(sub => isCurrent(sub.wsib_expiry)).length, { tone: 'green' }),
    figure('Expiring Soon (<30d)', expiring.length, { tone: 'yellow' }),
  ];
}

/** A mail that asks for a new certificate; none without a usable address. */
export function coiRequestLink({ email, company_name }: Subcontractor): string | undefined {
  const address = email?.trim() ?? '';
  if (!isEmail(address)) return undefined;
  const subject = 'Updated Certificate of Insurance Required';
  const body = [
    `Dear ${company_name || 'Team'},`,
    'We require an updated Certificate of Insurance for your work on our project.',
    'Please provide the updated COI at your earliest convenience.',
    'Thank you.',
  ].join('\n\n');
  return `mailto:${encodeURIComponent(address)}?subject=${encodeURIComponent(subject)}&body=${encodeURIComponent(body)}`;
}
