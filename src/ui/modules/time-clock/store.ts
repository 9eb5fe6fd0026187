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

/** This computer's copies of the two documents. */
const MIRRORS = { entries: 'hbk.timeClockEntries', geofences: 'hbk.timeClockGeofences' };
/** The newest only: the browser's storage holds about 5 MB, and once full it keeps no setting of any other screen. */
const MIRRORED_PUNCHES = 2000;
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
    stored.set(MIRRORS[key], Array.isArray(answer.data) ? answer.data.slice(0, MIRRORED_PUNCHES) : answer.data);
    return { success: true, data: answer.data };
  }
  const mirror = mirrorOf(key);
  // As a change, so that what another computer stored a moment ago stays.
  if (Object.keys(mirror).length > 0) await api.saveTimeClock({ key, put: mirror } as Parameters<typeof api.saveTimeClock>[0]);
  return { success: true, data: mirror };
}

/** Why a list could not be read, while its mirror is shown in its place. */
export const useReadErrors = create<Partial<Record<TimeClockList, string>>>(() => ({}));

/** For showing only: nothing is ever saved on the strength of the mirror. */
async function readOrMirror<Key extends TimeClockList>(key: Key): Promise<Answer<Documents[Key]>> {
  const read = await readStore(key).catch((error: Error) => ({ success: false as const, error: error.message }));
  useReadErrors.setState({ [key]: read.success ? undefined : read.error });
  if (read.success) return read;
  console.warn('[TimeClock] DB read failed:', read.error);
  return { success: true, data: mirrorOf(key) };
}

export const listPunches = () => readOrMirror('entries');
export const listGeofences = () => readOrMirror('geofences');

export const NOT_SAVED = { failed: (error: string) => `Time clock not saved to the database — ${error || 'try again'}` };
