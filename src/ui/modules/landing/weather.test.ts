import { expect, test } from 'vitest';
import type { WeatherReading } from '../../../contract/web-services.ts';
import { condition, weatherDetails, weatherPlace } from './weather.ts';

const reading: WeatherReading = {
  tempC: 3,
  code: 80,
  windKmh: 29.9,
  humidity: 81.4,
  city: 'Laval',
  source: 'geocoded-city',
  fetchedAt: 1_000_000,
};

test.each([
  [80, 18.9, 'Light Rain'],
  [80, 19, 'Light Rain · Breezy'],
  [0, 30, 'Clear · Windy'],
  [4, 50, 'Weather · Gales'],
  [null, null, 'Weather'],
])('code %s with a wind of %s reads "%s"', (code, windKmh, words) => {
  expect(condition({ ...reading, code, windKmh })).toBe(words);
});

test('the tooltip shows the reading, its age and its location', () => {
  expect(weatherDetails(reading, 1_090_000)).toBe(
    'Light Rain · Breezy · Laval · Wind 30 km/h · Humidity 81% · Updated 2 min ago · using your saved city "Laval"',
  );
  expect(weatherDetails({ ...reading, windKmh: null, humidity: null, city: '', source: 'override' }, 1_029_000)).toBe(
    'Light Rain · Updated just now · using your saved coordinates',
  );
});

test('the place is that of the weather settings, else the city of the company', () => {
  expect(weatherPlace({ company_city: 'Guelph', weather_lat: '43.6532', weather_lng: ' ' })).toEqual({ city: 'Guelph', lat: 43.6532 });
  expect(weatherPlace({ company_city: 'Guelph', weather_city: 'Barrie' }).city).toBe('Barrie');
});
