import { useEffect } from 'react';
import { todayIso } from '../../../rules/values/dates.ts';
import { api } from '../../api.ts';
import { outcomeOf } from '../../kit/data/outcome.ts';
import { stored } from '../../kit/data/stored.ts';
import { onEvent } from '../navigation/events.ts';
import { openModule } from '../navigation/state.ts';
import { type Alert, bidAlerts, taskAlerts } from './alerts.ts';

const SHOWN = 'hbk:my-day-notified';

/** Shows each alert once a day. */
function showNew(alerts: Alert[]): void {
  const date = todayIso();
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

let onDesktop: Notification[] = [];

function showDesktopAlert({ id, title, body, module }: Alert): void {
  const alert = new Notification(title, { body, tag: `hbk-${id}`, icon: '/favicon.ico', silent: false });
  onDesktop.push(alert);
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
    if (bids.ok) showNew(bidAlerts(bids.value, todayIso()));
  } catch {
    // The next round tries again.
  }
}

const CHECK_INTERVAL_MS = 5 * 60_000;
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
    const timer = setInterval(check, CHECK_INTERVAL_MS);
    const stop = onEvent('hbk:my-day-task-saved', check);
    window.addEventListener('focus', check);
    return () => {
      left = true;
      clearTimeout(soon);
      clearInterval(timer);
      stop();
      window.removeEventListener('focus', check);
      // They name amounts, and would greet the next to sign in.
      for (const alert of onDesktop) alert.close();
      onDesktop = [];
    };
  }, []);
}
