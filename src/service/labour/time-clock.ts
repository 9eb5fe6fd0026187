import type { labour, TimeClockList } from '../../contract/labour.ts';
import type { Handlers } from '../../contract/operation.ts';
import { inTransaction, run, value } from '../core/database.ts';

const LISTS: unknown[] = ['entries', 'geofences'] satisfies TimeClockList[];
const LARGEST_LIST = 20 * 1024 * 1024;

type Punch = { id: number | string };
type Change = { put?: unknown; remove?: unknown[] };

function stored(key: string): unknown {
  try {
    return JSON.parse(value<string>('select data from time_clock_store where key = ?', key) || 'null');
  } catch {
    return null;
  }
}

const listOf = (given: unknown) => (Array.isArray(given) ? (given as Punch[]) : []);

/** New punches go to the front: the list runs from the newest. */
function punches({ put, remove = [] }: Change): Punch[] {
  const list = listOf(stored('entries'));
  const sent = new Map(listOf(put).map(punch => [String(punch.id), punch]));
  const known = new Set(list.map(({ id }) => String(id)));
  const removed = new Set(remove.map(String));
  const added = [...sent.values()].filter(({ id }) => !known.has(String(id)));
  return [...added, ...list.map(punch => sent.get(String(punch.id)) ?? punch)].filter(({ id }) => !removed.has(String(id)));
}

/** One fence for each project, by the project's id. */
function geofences({ put, remove = [] }: Change): object {
  const fences: Record<string, unknown> = { ...(stored('geofences') as object | null), ...(put as object | undefined) };
  for (const project of remove) delete fences[String(project)];
  return fences;
}

export const timeClock: Handlers<typeof labour, 'getTimeClock' | 'saveTimeClock'> = {
  getTimeClock: key => stored(String(key || 'entries')),

  saveTimeClock(list) {
    const key = (list.key || 'entries') as TimeClockList;
    if (!LISTS.includes(key)) throw new Error('timeclock:save — unknown key');
    return inTransaction(() => {
      const isChange = 'put' in list || 'remove' in list;
      const whole = isChange ? (key === 'entries' ? punches(list) : geofences(list)) : (list as { data: unknown }).data;
      const text = JSON.stringify(whole ?? null);
      if (text.length > LARGEST_LIST) throw new Error('timeclock:save — payload too large');
      run('insert or replace into time_clock_store (key, data, updated_at) values (?, ?, ?)', key, text, new Date().toISOString());
      return { key };
    });
  },
};
