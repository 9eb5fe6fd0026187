import type { Geofence, Punch, TimeClockList } from '../../../contract/labour.ts';
import type { Answer } from '../../../contract/operation.ts';
import { api } from '../../api.ts';
import { act, stored } from '../../kit/index.ts';

interface Documents {
  entries: Punch[];
  /** By project id. */
  geofences: Record<string, Geofence | undefined>;
}

/** This computer's copies of the two documents. */
const MIRRORS = { entries: 'hbk.timeClockEntries', geofences: 'hbk.timeClockGeofences' };
const EMPTY: Documents = { entries: [], geofences: {} };

export const LAST_WORKER = 'hbk.timeClock.lastWorker';
export const LAST_RATE = 'hbk.timeClock.lastRate';
export const isStrictGeofence = () => String(stored.get('hbk.timeClock.strictGeofence', '')) === '1';

const isDocument = <Key extends TimeClockList>(key: Key, value: unknown): value is Documents[Key] =>
  Boolean(value) && typeof value === 'object' && Array.isArray(value) === (key === 'entries');

function mirrorOf<Key extends TimeClockList>(key: Key): Documents[Key] {
  const mirror = stored.get<unknown>(MIRRORS[key], null);
  return isDocument(key, mirror) ? mirror : EMPTY[key];
}

/** The document as the service has it. A store that never held one is filled from the mirror. */
export async function readStore<Key extends TimeClockList>(key: Key): Promise<Answer<Documents[Key]>> {
  const answer = await api.getTimeClock(key);
  if (!answer.success) return answer;
  if (isDocument(key, answer.data)) {
    stored.set(MIRRORS[key], answer.data);
    return { success: true, data: answer.data };
  }
  const mirror = mirrorOf(key);
  // As a change, so that what another computer stored a moment ago stays.
  if (Object.keys(mirror).length > 0) await api.saveTimeClock({ key, put: mirror } as Parameters<typeof api.saveTimeClock>[0]);
  return { success: true, data: mirror };
}

/** For showing only: nothing is ever saved on the strength of the mirror. */
async function readOrMirror<Key extends TimeClockList>(key: Key): Promise<Answer<Documents[Key]>> {
  const read = await act(() => readStore(key), { failed: () => '' });
  if (!read.ok) console.warn('[TimeClock] DB read failed:', key);
  return { success: true, data: read.ok ? (read.value as Documents[Key]) : mirrorOf(key) };
}

export const listPunches = () => readOrMirror('entries');
export const listGeofences = () => readOrMirror('geofences');

export const NOT_SAVED = { failed: (error: string) => `Time clock not saved to the database — ${error || 'try again'}` };
