import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Handlers } from '../../contract/operation.ts';
import type { WeatherPlace, WeatherReading, webServices } from '../../contract/web-services.ts';
import { safeJsonParse, trimmed } from '../../rules/values/values.ts';
import { atomicWriteSync } from '../core/atomic-write.ts';
import { desktop } from '../core/desktop.ts';
import { errorText } from '../core/errors.ts';
import { fetchJson, type OutsideService, requestTo } from './services.ts';

const CACHE_TTL_MS = 10 * 60_000;
const USER_AGENT = 'HarbrookSuite/1.0';

type Reply = Record<string, unknown>;
type Position = Pick<WeatherReading, 'city' | 'source'> & { lat: number; lng: number };

const positionServices: {
  service: OutsideService;
  path: string;
  query?: Record<string, string>;
  found: (reply: Reply) => boolean;
  /** The response fields for latitude, longitude and place name, most specific place first. */
  lat: string;
  lng: string;
  place: string[];
}[] = [
  {
    service: 'position',
    path: '/json/',
    query: { fields: 'status,country,regionName,city,lat,lon' },
    found: reply => reply.status === 'success',
    lat: 'lat',
    lng: 'lon',
    place: ['city', 'regionName', 'country'],
  },
  {
    service: 'position2',
    path: '/',
    found: reply => reply.success !== false,
    lat: 'latitude',
    lng: 'longitude',
    place: ['city', 'region', 'country'],
  },
  {
    service: 'position3',
    path: '/json/',
    found: () => true,
    lat: 'latitude',
    lng: 'longitude',
    place: ['city', 'region', 'country_name'],
  },
];

const get = async (...request: Parameters<typeof requestTo>) => ((await fetchJson(requestTo(...request), USER_AGENT)) ?? {}) as Reply;

/** Parses a number or numeric text; an empty field has no value. */
function degrees(value: unknown): number | null {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : null;
}

function positionIn(reply: Reply, lat: string, lng: string): { lat: number; lng: number } | null {
  const [latitude, longitude] = [degrees(reply[lat]), degrees(reply[lng])];
  return latitude === null || longitude === null ? null : { lat: latitude, lng: longitude };
}

async function cityPosition(city: string): Promise<Position | null> {
  try {
    const { results } = await get('cities', '/v1/search', { count: 1, name: city });
    const [first] = Array.isArray(results) ? (results as Reply[]) : [];
    const position = first && positionIn(first, 'latitude', 'longitude');
    return position ? { ...position, city: String(first.name || city), source: 'geocoded-city' } : null;
  } catch {
    return null;
  }
}

/** The position of this IP address from the first service that knows it, else each service's error. */
async function connectionPosition(city: string): Promise<Position | string[]> {
  const failures: string[] = [];
  for (const { service, path, query, found, lat, lng, place } of positionServices) {
    try {
      const reply = await get(service, path, query);
      const position = found(reply) && positionIn(reply, lat, lng);
      if (position)
        return { ...position, city: city || String(place.map(name => reply[name]).find(Boolean) ?? ''), source: 'ip-geolocation' };
    } catch (error) {
      failures.push(`${requestTo(service, path, query)}: ${errorText(error)}`);
    }
  }
  return failures;
}

interface CachedReading {
  data: WeatherReading;
  savedAt: number;
  /** The request that this reading answers. */
  cacheKey: string | null;
}
/** The last reading, cached in a file so that frequent restarts do not exhaust the services' rate limits. */
let cached: CachedReading | undefined;
let cacheFile = '';

function lastReading(): CachedReading | undefined {
  const file = join(desktop().folders.userData, 'weather-cache.json');
  if (cached && cacheFile === file) return cached;
  cacheFile = file;
  try {
    const read = safeJsonParse<Partial<CachedReading>>(readFileSync(file, 'utf8'), {});
    cached = read.data && read.savedAt ? { data: read.data, savedAt: read.savedAt, cacheKey: read.cacheKey ?? null } : undefined;
  } catch {
    cached = undefined;
  }
  return cached;
}

function saveToCache(reading: CachedReading): void {
  cached = reading;
  try {
    atomicWriteSync(cacheFile, JSON.stringify(reading));
  } catch {
    // The next start fetches it again.
  }
}

async function getWeather(place?: WeatherPlace): Promise<WeatherReading> {
  const asked: WeatherPlace = place && typeof place === 'object' ? place : {};
  const last = lastReading();
  const cacheKey = JSON.stringify({ lat: asked.lat ?? null, lng: asked.lng ?? null, city: asked.city ?? null });
  if (last?.cacheKey === cacheKey && Date.now() - last.savedAt < CACHE_TTL_MS) return { ...last.data, fetchedAt: last.savedAt };

  const city = trimmed(asked.city);
  const own = positionIn({ ...asked }, 'lat', 'lng');
  const position = own
    ? { ...own, city, source: 'override' as const }
    : (city && (await cityPosition(city))) || (await connectionPosition(city));
  if (Array.isArray(position)) {
    if (last) return { ...last.data, fetchedAt: last.savedAt, stale: true };
    throw new Error(`All IP geolocation services failed: ${position.join(' | ')}`);
  }

  const { current } = await get('forecast', '/v1/forecast', {
    latitude: position.lat,
    longitude: position.lng,
    current: 'temperature_2m,weather_code,wind_speed_10m,relative_humidity_2m',
    temperature_unit: 'celsius',
    wind_speed_unit: 'kmh',
  });
  const now = (current ?? {}) as Reply;
  const data: WeatherReading = {
    tempC: degrees(now.temperature_2m),
    code: degrees(now.weather_code),
    windKmh: degrees(now.wind_speed_10m),
    humidity: degrees(now.relative_humidity_2m),
    city: position.city,
    source: position.source,
    fetchedAt: Date.now(),
  };
  saveToCache({ data, savedAt: data.fetchedAt, cacheKey });
  return data;
}

export const weather: Handlers<typeof webServices, 'getWeather'> = { getWeather };
