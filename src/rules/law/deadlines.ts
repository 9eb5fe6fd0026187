import { type DateLike, daysUntil } from '../values/dates.ts';

/** In calendar days left: up to `past` a date has passed; from `from` to `soon` it needs attention. */
export interface Band {
  past?: number;
  from?: number;
  soon: number;
}

/** How long ahead each kind of date is flagged. */
export const deadlineBands = {
  /** Subcontractors' documents, prequalification, certifications, equipment. */
  papers: { soon: 30 },
  /** Insurance, bonds, clearances, permits. */
  cover: { soon: 29 },
  /** A safety data sheet is out of date on its last day. */
  safetySheets: { past: 0, soon: 30 },
  /** A warranty that ends today can no longer be acted on. */
  warranties: { from: 1, soon: 90 },
  liens: { soon: 14 },
  bids: { soon: 7 },
  attentionPapers: { soon: 60 },
  attentionLiens: { soon: 30 },
  ownerPayments: { soon: 7 },
} satisfies Record<string, Band>;

export function dueBand(date: DateLike, today: DateLike, { past = -1, from = past + 1, soon }: Band): 'past' | 'soon' | 'later' | null {
  const days = daysUntil(date, today);
  if (days === null) return null;
  if (days <= past) return 'past';
  return days >= from && days <= soon ? 'soon' : 'later';
}
