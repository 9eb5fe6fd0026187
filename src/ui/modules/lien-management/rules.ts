import { deadlineBands } from '../../../rules/law/deadlines.ts';
import { daysBetween } from '../../../rules/values/dates.ts';
import { num } from '../../../rules/values/values.ts';
import type { Row } from '../../../schema/tables.ts';
import type { Tone } from '../../kit/data/choices.ts';
import { expiry } from '../../kit/data/expiry.ts';

export type Lien = Row<'liens'>;

/** The deadline for perfecting a lien, in days after its filing. */
export const PERFECTION_DAYS = 90;

/** Red when past, yellow when near, else green; none without a date. */
export function deadlineTone(date: string | null): Tone | undefined {
  const deadline = expiry(date, deadlineBands.liens);
  return deadline && (deadline.tone ?? 'green');
}

const daysToExpiry = (lien: Partial<Lien>) => daysBetween(lien.date_filed, lien.expiry_date);

export const lienChecks = (today: () => string): [test: (lien: Partial<Lien>) => unknown, message: string][] => [
  [lien => lien.claimant?.trim(), 'Claimant name required'],
  [lien => num(lien.amount) > 0, 'Amount must be > $0'],
  [lien => (lien.date_filed ?? '') <= today(), 'Date filed cannot be in the future'],
  [lien => (daysToExpiry(lien) ?? 1) > 0, 'Expiry date must be AFTER date filed'],
  [lien => (daysToExpiry(lien) ?? 0) <= PERFECTION_DAYS, 'Expiry > 90 days from filing — verify (most provinces cap at 45-60d)'],
];
