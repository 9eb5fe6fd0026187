import type { ClockedOut, Geofence, labour, Punch, TimeClockList } from '../../contract/labour.ts';
import type { Handlers } from '../../contract/operation.ts';
import { closePunch, isOpenPunch, punchCostEntry } from '../../rules/labour/punches.ts';
import { inTransaction, run, value } from '../core/database.ts';
import { errorText } from '../core/errors.ts';
import { replacePostedCosts } from '../cost/posted-costs.ts';

const LISTS: unknown[] = ['entries', 'geofences'] satisfies TimeClockList[];
/** Limits what one save may send. Single punches may grow the list beyond it: refusing one would lose hours that were worked. */
const SIZE_LIMIT = 20 * 1024 * 1024;

type Change = { put?: unknown; remove?: unknown[] };

/** Null if the list is missing or invalid. A failed read throws: mistaken for an empty store, it would be refilled from a stale mirror. */
function stored(key: string): unknown {
  const text = value<string>('select data from time_clock_store where key = ?', key);
  try {
    return JSON.parse(text || 'null');
  } catch {
    return null;
  }
}

/** Returns the length of the stored text. */
function store(key: TimeClockList, list: unknown): number {
  const text = JSON.stringify(list ?? null);
  run('insert or replace into time_clock_store (key, data, updated_at) values (?, ?, ?)', key, text, new Date().toISOString());
  return text.length;
}

const listOf = (list: unknown) => (Array.isArray(list) ? (list as Punch[]) : []);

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

function postLabour(punch: Punch, hourlyRate: number | undefined, project: number | undefined): Omit<ClockedOut, 'punch'> {
  const entry = punchCostEntry(punch, hourlyRate);
  if (!entry || !project || !value('select id from projects where id = ?', project)) return {};
  // A computer that had not yet seen the clock-out may have reopened the punch with a break.
  const earlier = value<number>('select id from cost_entries where project_id = ? and notes = ?', project, entry.notes);
  try {
    inTransaction(() => replacePostedCosts([earlier], { ...entry, project_id: project }));
    return { posted: entry.amount };
  } catch (error) {
    console.warn(`[time-clock] TimeClock → cost_entry post failed: ${errorText(error)}`);
    return { refusal: errorText(error) };
  }
}

export const timeClock: Handlers<typeof labour, 'getTimeClock' | 'saveTimeClock' | 'clockOut'> = {
  getTimeClock: key => stored(String(key || 'entries')),

  saveTimeClock(list) {
    const key = (list.key || 'entries') as TimeClockList;
    if (!LISTS.includes(key)) throw new Error('timeclock:save — unknown key');
    const isChange = 'put' in list || 'remove' in list;
    const sent = isChange ? list.put : (list as { data: unknown }).data;
    if (JSON.stringify(sent ?? null).length > SIZE_LIMIT) throw new Error('timeclock:save — payload too large');
    return inTransaction(() => {
      const length = store(key, isChange ? (key === 'entries' ? punches(list) : geofences(list)) : sent);
      return length > SIZE_LIMIT ? { key, overLimit: true } : { key };
    });
  },

  clockOut: ({ id, position, projectId }) =>
    inTransaction(() => {
      const list = listOf(stored('entries'));
      const open = list.find(punch => punch.id === id && isOpenPunch(punch));
      if (!open) throw new Error('This punch is no longer open');
      const project = open.project_id ?? projectId;
      const fences = stored('geofences') as Record<string, Geofence> | null;
      const punch = closePunch(open, position, fences?.[String(project)], new Date());
      store('entries', list.with(list.indexOf(open), punch));
      return { punch, ...postLabour(punch, open.hourly_rate, project) };
    }),
};
