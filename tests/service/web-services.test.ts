import { copyFileSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { data } from '../support/answer.ts';
import { startService, type TestService } from '../support/service.ts';
import { startWebServer, type WebServer } from '../support/web-server.ts';

/** Replies by path; a number is a status without a reply. */
let replies: Record<string, unknown>;
let asked: { path: string; query: URLSearchParams; agent?: string; at: number }[];
let server: WebServer;

beforeAll(async () => {
  server = await startWebServer((request, response) => {
    const { pathname: path, searchParams: query } = new URL(request.url!, 'http://outside');
    asked.push({ path, query, agent: request.headers['user-agent'], at: performance.now() });
    const reply = replies[path] ?? 404;
    response.writeHead(typeof reply === 'number' ? reply : 200).end(JSON.stringify(reply));
  });
  vi.stubEnv('TESSALINE_OUTSIDE_URL', server.address);
  vi.spyOn(console, 'error').mockReturnValue();
});
afterAll(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
  return server.close();
});

let service: TestService;
beforeEach(async () => {
  asked = [];
  replies = {
    '/forecast/v1/forecast': { current: { temperature_2m: -4.6, weather_code: 73, wind_speed_10m: 31, relative_humidity_2m: 80 } },
    '/cities/v1/search': { results: [{ latitude: 45.5, longitude: -73.6, name: 'Montréal' }] },
    '/position/json/': { status: 'fail' },
    '/position2/': 503,
    '/position3/json/': { latitude: 43.7, longitude: -79.4, city: '', region: 'Ontario' },
  };
  service = await startService();
});
afterEach(() => service.close());

const paths = () => asked.map(request => request.path);
const askedFor = (name: string) => asked.at(-1)!.query.get(name);

test.each([
  [
    'coordinates, the equator and Greenwich too',
    { lat: 0, lng: '0', city: ' Lagos ' },
    ['0', '0'],
    { city: 'Lagos', source: 'override' },
    1,
  ],
  ['a city', { city: 'montreal', lat: '' }, ['45.5', '-73.6'], { city: 'Montréal', source: 'geocoded-city' }, 2],
  ['the connection, by the first service that knows', undefined, ['43.7', '-79.4'], { city: 'Ontario', source: 'ip-geolocation' }, 4],
])('weather is found by %s', async (_by, place, [latitude, longitude], reading, requests) => {
  expect(await data(service.api.getWeather(place))).toMatchObject({ tempC: -4.6, code: 73, windKmh: 31, humidity: 80, ...reading });
  expect([askedFor('latitude'), askedFor('longitude')]).toEqual([latitude, longitude]);
  expect(asked).toHaveLength(requests);
  expect(asked[0]!.agent).toBe('HarbrookSuite/1.0');
});

test('a reading is cached for ten minutes, also across a restart, and is the fallback for an unknown place', async () => {
  const first = await data(service.api.getWeather({ city: 'Montreal' }));
  asked = [];
  const restarted = mkdtempSync(join(tmpdir(), 'hbk-weather-'));
  copyFileSync(join(service.userData, 'weather-cache.json'), join(restarted, 'weather-cache.json'));
  service.close();
  service = await startService({ userData: restarted });
  expect(await data(service.api.getWeather({ city: 'Montreal' }))).toEqual(first);
  expect(asked).toEqual([]);

  replies = {};
  expect(await data(service.api.getWeather({ city: 'Laval' }))).toEqual({ ...first, stale: true });
  vi.useFakeTimers({ now: Date.now() + 10 * 60_000, toFake: ['Date'] });
  asked = [];
  expect(await data(service.api.getWeather({ city: 'Montreal' }))).toMatchObject({ stale: true });
  expect(asked).not.toEqual([]);
  vi.useRealTimers();
  service.close();
  rmSync(restarted, { recursive: true });
  service = await startService();
});

test('without any place or without a forecast there is no weather', async () => {
  const outside = process.env.TESSALINE_OUTSIDE_URL;
  replies['/forecast/v1/forecast'] = 500;
  expect(await service.api.getWeather({ lat: 1, lng: 2 })).toMatchObject({ success: false, error: expect.stringMatching(/ → 500$/) });
  replies = {};
  expect(await service.api.getWeather()).toEqual({
    success: false,
    error: `All IP geolocation services failed: ${[
      `${outside}/position/json/?fields=status%2Ccountry%2CregionName%2Ccity%2Clat%2Clon`,
      `${outside}/position2/`,
      `${outside}/position3/json/`,
    ]
      .map(request => `${request}: ${request} → 404`)
      .join(' | ')}`,
  });
});

const found = (road: string, city: string, state: string, importance = 0) => ({
  display_name: `${road}, ${city}`,
  lat: '43.1',
  lon: '-79.2',
  importance,
  address: { house_number: '12', road, town: city, state, postcode: 'L1L 1L1', country: 'Canada', country_code: 'ca' },
});

test('addresses of the province that is asked for come first, then those that begin with what was typed', async () => {
  replies['/streets/search'] = [
    found('Station Road', 'Main Bay', 'Ontario'),
    found('Main Street', 'Buffalo', 'New York', 0.9),
    found('Old Main Street', 'Guelph', 'Ontario'),
    found('Main Street', 'Hamilton', 'Ontario', 0.1),
    found('Main Street', 'Milton', 'Ontario', 0.5),
    found('Elm Avenue', 'Elora', 'Ontario'),
    found('Elm Avenue', 'Erie', 'Ohio'),
  ];
  const suggestions = await data(service.api.geocodeSearch({ query: ' main ', province: 'ON' }));
  expect(suggestions.map(one => [one.displayName, one._score])).toEqual([
    ['Main Street, Milton', 8],
    ['Main Street, Hamilton', 8],
    ['Old Main Street, Guelph', 7],
    ['Station Road, Main Bay', 6],
    ['Elm Avenue, Elora', 5],
  ]);
  expect(suggestions[0]).toMatchObject({ lat: 43.1, houseNumber: '12', city: 'Milton', postalCode: 'L1L 1L1', countryCode: 'CA' });
  expect(Object.fromEntries(asked[0]!.query)).toEqual({
    street: 'main',
    state: 'Ontario',
    format: 'json',
    addressdetails: '1',
    dedupe: '1',
    limit: '8',
    countrycodes: 'ca,us',
  });
  expect(asked[0]!.agent).toMatch(/^HarbrookSuite\/\d\S* \(.+ desktop; contact \S+@\S+\)$/);

  expect(await data(service.api.geocodeSearch({ query: 'MAIN', province: 'ON' }))).toEqual(suggestions);
  expect(await data(service.api.geocodeSearch('  a '))).toEqual([]);
  expect(asked).toHaveLength(1);
  // A state is no province: the search is free and favours nobody.
  expect((await data(service.api.geocodeSearch({ query: 'main', province: 'NY' })))[0]).toMatchObject({ city: 'Buffalo', _score: 3 });
  expect(askedFor('q')).toBe('main');
});

test('address searches are queued, and a refused one is retried', async () => {
  replies['/streets/search'] = 429;
  const answers = await Promise.all(['first street', 'second street', 'third street'].map(query => service.api.geocodeSearch(query)));
  expect(answers).toEqual(Array(3).fill({ success: false, error: 'geocode 429' }));
  expect(asked.map(request => request.query.get('q'))).toEqual(['first street', 'second street', 'third street']);
  const [first, second, third] = asked.map(request => request.at) as [number, number, number];
  expect(Math.min(second - first, third - second)).toBeGreaterThan(200);
  replies['/streets/search'] = {};
  expect(await data(service.api.geocodeSearch('first street'))).toEqual([]);
  expect(paths()).toHaveLength(4);
});

test('the cloud health check returns a result and never throws', async () => {
  vi.stubEnv('TESSALINE_CLOUD_URL', process.env.TESSALINE_OUTSIDE_URL);
  replies['/health'] = 503;
  expect(await data(service.api.checkCloudHealth())).toEqual({ ok: false, status: 503 });
  vi.stubEnv('TESSALINE_CLOUD_URL', 'http://127.0.0.1:9');
  expect(await data(service.api.checkCloudHealth())).toEqual({ ok: false, error: 'unreachable' });
});
