import type { Bid } from '../../../../contract/bids.ts';
import {
  averageBidGap,
  bidGapPercent,
  bidValue,
  formatSignedPercent,
  isWonBid,
  topLossReason,
  winRate,
} from '../../../../rules/bids/bids.ts';
import { deadlineBands } from '../../../../rules/law/deadlines.ts';
import { sumOf } from '../../../../rules/values/values.ts';
import type { Tone } from '../../../kit/data/choices.ts';
import { expiry } from '../../../kit/data/expiry.ts';
import { type Figure, figure } from '../../../kit/data/figure.ts';
import { bidMoney } from '../choices.ts';

export function remainingText(dueDate: string | null | undefined, today: Date): string {
  const days = expiry(dueDate, deadlineBands.bids, today)?.days;
  if (days === undefined) return '—';
  if (days < 0) return `Overdue (${-days}d)`;
  return ['Due today', 'Due tomorrow'][days] ?? `${days}d left`;
}

/** Red when overdue, yellow within a week; only a bid that is still to be submitted can be late. */
export const urgencyOf = (bid: Partial<Bid>, today: Date): Tone | undefined =>
  bid.status === 'Active' ? expiry(bid.bid_due_date, deadlineBands.bids, today)?.tone : undefined;

/** "to Northgate · +4.2%" */
export function lossSummary(bid: Partial<Bid>): string {
  if (bid.status !== 'Lost' || !(bid.winning_bidder || bid.loss_reason)) return '';
  const gap = formatSignedPercent(bidGapPercent(bid));
  return (bid.winning_bidder ? [`to ${bid.winning_bidder}`, gap] : [gap, bid.loss_reason]).filter(Boolean).join(' · ');
}

function winRateNote(bids: readonly Partial<Bid>[]): string {
  const [top, gap] = [topLossReason(bids), averageBidGap(bids)];
  if (!top) return 'Won ÷ decided';
  return `Top loss: ${top.reason}${gap === null ? '' : ` · avg ${formatSignedPercent(gap)} vs winner`}`;
}

export function trackerFigures(bids: readonly Partial<Bid>[], today: Date): Figure[] {
  const rate = winRate(bids);
  const open = bids.filter(({ status }) => status === 'Active' || status === 'Submitted');
  return [
    figure('Total Bids', bids.length),
    figure('Active', bids.filter(({ status }) => status === 'Active').length, { tone: 'blue' }),
    figure('Overdue', bids.filter(bid => urgencyOf(bid, today) === 'red').length, { tone: 'red' }),
    figure('Won', bids.filter(isWonBid).length, { tone: 'green' }),
    figure('Win Rate', rate === null ? '—' : `${rate}%`, { sub: winRateNote(bids) }),
    figure('Open Pipeline', bidMoney(sumOf(open, bidValue)), { sub: 'Active + submitted' }),
  ];
}
