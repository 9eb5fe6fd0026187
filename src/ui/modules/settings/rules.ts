const DEGREES = String.raw`-?\d+(?:\.\d+)?`;
const PAIR = new RegExp(String.raw`^(${DEGREES})\s*[,\s]\s*(${DEGREES})$`);

/** The two settings for a typed "lat, lng"; undefined for a text that is no such pair. */
export function readCoordinates(typed: string): { weather_lat: string; weather_lng: string } | undefined {
  if (!typed.trim()) return { weather_lat: '', weather_lng: '' };
  const [, weather_lat, weather_lng] = PAIR.exec(typed.trim()) ?? [];
  return weather_lat && weather_lng ? { weather_lat, weather_lng } : undefined;
}

export function coordinatesText(latitude: unknown, longitude: unknown): string {
  const text = `${latitude ?? ''}, ${longitude ?? ''}`;
  return PAIR.test(text) ? text : '';
}

export const kilobytes = (bytes: unknown): string => (bytes ? `${Math.round(Number(bytes) / 1024)} KB` : '—');

export interface SecurityEvent {
  id: number;
  time: string;
  type: string;
  user: string;
  address: string;
}

/** The cloud service's response format has changed over time; anything that is not an event is ignored. */
export function readSecurityEvents(answer: unknown): SecurityEvent[] {
  const { events, data } = Object(answer);
  const list: Record<string, unknown>[] = [answer, events, data].find(Array.isArray) ?? [];
  return list
    .filter(entry => entry !== null && typeof entry === 'object')
    .map((entry, index) => {
      const first = (...names: string[]) => String(names.map(name => entry[name]).find(value => value && typeof value !== 'object') ?? '');
      return {
        id: index + 1,
        time: first('timestamp', 'created_at'),
        type: first('event_type', 'eventType'),
        user: first('user', 'email', 'userId'),
        address: first('ip_address', 'ipAddress', 'ip'),
      };
    });
}
