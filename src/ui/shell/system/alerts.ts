import { type BidFields, bidValue } from '../../../rules/bids/bids.ts';
import { addDaysIso, daysUntil, toIsoDate } from '../../../rules/values/dates.ts';
import { dollars } from '../../../rules/values/money.ts';
import { plural } from '../../../rules/values/text.ts';
import type { ModuleId } from '../navigation/registry.ts';

/** A line of the day planner on the first screen. */
interface PlannedTask {
  text: string;
  done?: boolean;
  dueDate?: string;
  priority?: string;
}

export interface Alert {
  id: string;
  title: string;
  body: string;
  /** Where a click leads; without it to the day planner. */
  module?: ModuleId;
}

const AFTERNOON = { from: 16, to: 19 };

/** The alerts that are due now for the planned tasks. */
export function taskAlerts(tasks: PlannedTask[], now: Date): Alert[] {
  const today = toIsoDate(now);
  const tomorrow = addDaysIso(now, 1);
  const open = tasks.filter(task => !task.done && task.dueDate);
  const isHigh = ({ priority }: PlannedTask) => priority === 'high';
  const alerts: Alert[] = [];

  const overdue = open.filter(task => task.dueDate! < today);
  const [oldest] = overdue;
  if (oldest) {
    const high = overdue.filter(isHigh).length;
    const body = high > 0 ? `${high} high-priority. First: "${oldest.text}"` : `Oldest: "${oldest.text}" (${oldest.dueDate})`;
    alerts.push({ id: 'overdue-summary', title: plural(overdue.length, 'overdue task'), body });
  }

  const due = open.filter(task => task.dueDate === today);
  if (due[0]) {
    const high = due.filter(isHigh).length;
    const body = high > 0 ? `${high} marked high priority` : `Top: "${due[0].text}"`;
    alerts.push({ id: 'today-summary', title: `${plural(due.length, 'task')} due today`, body });
  }

  const next = open.filter(task => task.dueDate === tomorrow && isHigh(task));
  if (next[0] && now.getHours() >= AFTERNOON.from && now.getHours() < AFTERNOON.to) {
    alerts.push({ id: 'tomorrow-high', title: `${plural(next.length, 'high-priority task')} tomorrow`, body: `First: "${next[0].text}"` });
  }
  return alerts;
}

type DueBid = BidFields & { id: number; project_name?: string | null };

const REMINDED_BEFORE = [0, 1, 3, 7];

/** Active bids that are due in a week, in three days, tomorrow or today, the nearest first. */
export function bidAlerts(bids: DueBid[], today: string): Alert[] {
  return REMINDED_BEFORE.flatMap(days =>
    bids
      .filter(bid => bid.status === 'Active' && daysUntil(bid.bid_due_date as string, today) === days)
      .map(bid => {
        const amount = bidValue(bid);
        const money = amount && dollars(Math.round(amount), 0);
        return {
          id: `bid-${bid.id}-${days}`,
          title: days === 0 ? 'Bid due TODAY' : `Bid due in ${plural(days, 'day')}`,
          body: [bid.project_name, bid.client, money].filter(Boolean).join(' · '),
          module: 'bid-management' as const,
        };
      }),
  );
}
