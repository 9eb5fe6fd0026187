import { useEffect } from 'react';
import { type BidFields, bidValue } from '../../rules/bids.ts';
import { addDaysIso, daysUntil, toIsoDate } from '../../rules/dates.ts';
import { plural } from '../../rules/text.ts';
import { api } from '../api.ts';
import { outcomeOf } from '../kit/act.tsx';
import { stored } from '../kit/stored.ts';
import { onEvent } from './events.ts';
import type { ModuleId } from './registry.ts';
import { openModule } from './state.ts';

/** A line of the day planner on the first screen. */
export interface PlannedTask {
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

/** What the planner has to say at this moment. */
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

export type DueBid = BidFields & { id: number; project_name?: string | null };

const REMINDED_BEFORE = [0, 1, 3, 7];

/** Active bids that are due in a week, in three days, tomorrow or today, the nearest first. */
export function bidAlerts(bids: DueBid[], today: string): Alert[] {
  return REMINDED_BEFORE.flatMap(days =>
    bids
      .filter(bid => bid.status === 'Active' && daysUntil(bid.bid_due_date as string, today) === days)
      .map(bid => {
        const amount = bidValue(bid);
        const money = amount && `$${Math.round(amount).toLocaleString('en-CA')}`;
        return {
          id: `bid-${bid.id}-${days}`,
          title: days === 0 ? 'Bid due TODAY' : `Bid due in ${plural(days, 'day')}`,
          body: [bid.project_name, bid.client, money].filter(Boolean).join(' · '),
          module: 'bid-management' as const,
        };
      }),
  );
}

const SHOWN = 'hbk:my-day-notified';

/** Shows each alert once a day. */
function showNew(alerts: Alert[]): void {
  const date = toIsoDate(new Date());
  const kept = stored.get<{ date?: string; ids?: Record<string, number> } | null>(SHOWN, null);
  const ids = (kept?.date === date && kept.ids) || {};
  const fresh = alerts.filter(({ id }) => !ids[id]);
  if (fresh.length === 0) return;
  for (const alert of fresh) {
    showDesktopAlert(alert);
    ids[alert.id] = Date.now();
  }
  stored.set(SHOWN, { date, ids });
}

function showDesktopAlert({ id, title, body, module }: Alert): void {
  const alert = new Notification(title, { body, tag: `hbk-${id}`, silent: false });
  alert.onclick = () => {
    window.focus();
    if (module) openModule(module);
    else openModule('landing', { action: 'my-day' });
  };
}

async function check(): Promise<void> {
  if (Notification.permission !== 'granted') return;
  try {
    const { tasks } = stored.get<{ tasks?: unknown }>('hbk:my-day-v1', {}) ?? {};
    showNew(taskAlerts(Array.isArray(tasks) ? tasks : [], new Date()));
    const bids = outcomeOf(await api.getBidTracker());
    if (bids.ok) showNew(bidAlerts(bids.value, toIsoDate(new Date())));
  } catch {
    // The next round tries again.
  }
}

const EVERY = 5 * 60_000;
const SOON = 3000;

/** Reminds of planned tasks and of bids, as desktop notifications. */
export function useDayPlannerAlerts(): void {
  useEffect(() => {
    if (!('Notification' in window)) return;
    let soon: ReturnType<typeof setTimeout> | undefined;
    let left = false;
    const start = () => {
      if (!left) soon = setTimeout(check, SOON);
    };
    if (Notification.permission === 'default') Notification.requestPermission().then(start, start);
    else start();
    const timer = setInterval(check, EVERY);
    const stop = onEvent('hbk:my-day-task-saved', check);
    window.addEventListener('focus', check);
    return () => {
      left = true;
      clearTimeout(soon);
      clearInterval(timer);
      stop();
      window.removeEventListener('focus', check);
    };
  }, []);
}
