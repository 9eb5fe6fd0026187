import { shortDate } from '../../../rules/values/dates.ts';
import { cloudText } from '../../shell/session/cloud.ts';

export type EntryKind = 'daily' | 'fieldlog' | 'safety' | 'deficiency';

/** An entry sent from the field. It can come from any device, so it is untrusted. */
export interface CloudEntry {
  id?: unknown;
  source?: unknown;
  captured_at?: unknown;
  created_at?: unknown;
  payload?: Record<string, unknown> | null;
}

export function entriesOf(answer: unknown): CloudEntry[] {
  const entries = answer && typeof answer === 'object' ? ((answer as { entries?: unknown }).entries ?? []) : undefined;
  if (!Array.isArray(entries)) throw new Error('The service sent an answer that cannot be read');
  return entries.filter(entry => entry && typeof entry === 'object');
}

export function describeCloudEntry(kind: EntryKind, payload: Record<string, unknown>): string {
  const field = (name: string) => cloudText(payload[name]);
  switch (kind) {
    case 'fieldlog':
      return field('notes').slice(0, 80) || `Field log · ${field('weather')}`;
    case 'daily':
      return field('workPerformed').slice(0, 80) || `Daily report · ${field('crewCount') || 0} crew`;
    case 'safety':
      return field('topic') || `Safety: ${field('kind') || 'entry'}`;
    case 'deficiency':
      return field('title') || 'Deficiency';
  }
}

const DEVICES = new Map(
  Object.entries({ desktop: 'Desktop', 'mobile-pwa': 'Mobile (web)', 'mobile-ios': 'iPhone', 'mobile-android': 'Android' }),
);

export const deviceLabel = (source: string): string => DEVICES.get(source) ?? (source || 'Unknown');

/** "Jan 5 14:07" */
export function captureTime({ captured_at, created_at }: CloudEntry): string {
  const time = new Date(cloudText(captured_at) || cloudText(created_at));
  return Number.isNaN(time.getTime()) ? '' : `${shortDate(time)} ${time.toTimeString().slice(0, 5)}`;
}

export function positionText(gps: unknown): string {
  const { lat, lng } = (gps ?? {}) as Record<string, unknown>;
  return typeof lat === 'number' && typeof lng === 'number' ? `${lat.toFixed(3)}, ${lng.toFixed(3)}` : '';
}

/** The id must stay one path segment. "." and ".." cannot be encoded: a URL parser would still resolve them. */
export const photoPath = (id: string): string | undefined =>
  /^\.{0,2}$/.test(id) ? undefined : `/v1/field/photos/${encodeURIComponent(id)}`;
