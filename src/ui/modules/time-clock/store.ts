import { create } from 'zustand';
import type { Geofence, Punch, TimeClockList } from '../../../contract/labour.ts';
import type { Answer } from '../../../contract/operation.ts';
import { api } from '../../api.ts';
import { stored } from '../../kit/index.ts';

interface Documents {
  entries: Punch[];
  /** By project id. */
  geofences: Record<string, Geofence | undefined>;
}

/** The keys of the mirrors, this computer's copies of the two lists in local storage. */
const MIRRORS = { entries: 'hbk.timeClockEntries', geofences: 'hbk.timeClockGeofences' };
/** Local storage is limited to about 5 MB. Once it is full, no screen can store its settings. */
const MIRRORED_PUNCHES = 2000;
const EMPTY: Documents = { entries: [], geofences: {} };

export const LAST_WORKER = 'hbk.timeClock.lastWorker';
export const LAST_RATE = 'hbk.timeClock.lastRate';
export const isStrictGeofence = () => String(stored.get('hbk.timeClock.strictGeofence', '')) === '1';

const isDocument = <Key extends TimeClockList>(key: Key, value: unknown): value is Documents[Key] =>
  Boolean(value) && typeof value === 'object' && Array.isArray(value) === (key === 'entries');

let company: string | undefined;
/** Where this window's company lies. Asked once, and again after a failure. */
async function openCompany(): Promise<string> {
  if (company === undefined) {
    const [next, versionOfOthers] = await Promise.all([api.storage.getMode(), api.storage.versionOfOthers()]);
    if (!('dataRoot' in next)) throw new Error(next.error);
    // Once another storage mode is chosen, `getMode` names the folder of the next start, though a restart can be put off.
    company = versionOfOthers === null ? 'this computer' : next.dataRoot;
  }
  return company;
}

/** Names the company of a mirror: this computer may have worked with another one, whose hours must not turn up here. */
const companyKey = (key: TimeClockList) => `${MIRRORS[key]}.company`;

async function mirrorOf<Key extends TimeClockList>(key: Key): Promise<Documents[Key]> {
  const mirror = stored.get<unknown>(MIRRORS[key], null);
  const owner = stored.get(companyKey(key), '');
  const isOurs = !owner || owner === (await openCompany());
  return isOurs && isDocument(key, mirror) ? mirror : EMPTY[key];
}

/** Reads a list from the service. If the service has none yet, the mirror is stored there. */
export async function readStore<Key extends TimeClockList>(key: Key): Promise<Answer<Documents[Key]>> {
  const answer = await api.getTimeClock(key);
  if (!answer.success) return answer;
  if (isDocument(key, answer.data)) {
    const owner = await openCompany();
    const mirror = Array.isArray(answer.data) ? answer.data.slice(0, MIRRORED_PUNCHES) : answer.data;
    if (stored.trySet(MIRRORS[key], mirror)) stored.set(companyKey(key), owner);
    return { success: true, data: answer.data };
  }
  const mirror = await mirrorOf(key);
  // `put` adds to the stored list, so that entries just stored by another computer are kept.
  if (Object.keys(mirror).length > 0) await api.saveTimeClock({ key, put: mirror } as Parameters<typeof api.saveTimeClock>[0]);
  return { success: true, data: mirror };
}

/** The error of a failed read, while the mirror is shown instead. */
export const useReadErrors = create<Partial<Record<TimeClockList, string>>>(() => ({}));

/** For display only. A save must start from `readStore`, since the mirror may be outdated. */
async function readOrMirror<Key extends TimeClockList>(key: Key): Promise<Answer<Documents[Key]>> {
  const read = await readStore(key).catch((error: Error) => ({ success: false as const, error: error.message }));
  useReadErrors.setState({ [key]: read.success ? undefined : read.error });
  if (read.success) return read;
  console.warn('[TimeClock] DB read failed:', read.error);
  return { success: true, data: await mirrorOf(key) };
}

export const listPunches = () => readOrMirror('entries');
export const listGeofences = () => readOrMirror('geofences');

export const NOT_SAVED = { failed: (error: string) => `Time clock not saved to the database — ${error || 'try again'}` };
