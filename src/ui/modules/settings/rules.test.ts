import { expect, it } from 'vitest';
import { coordinatesText, readCoordinates, readSecurityEvents } from './rules.ts';

it.each([
  ['43.6532 -79.3832', ['43.6532', '-79.3832']],
  [' 45 ,  -75.70 ', ['45', '-75.70']],
  ['  ', ['', '']],
  ['4', undefined],
  ['43.6532; -79.3832', undefined],
])('reads "%s" as coordinates', (typed, pair) => {
  const read = readCoordinates(typed);
  expect(read && [read.weather_lat, read.weather_lng]).toEqual(pair);
});

it('shows coordinates only as a whole pair', () => {
  expect([coordinatesText('0', '-79.38'), coordinatesText('43.6', ''), coordinatesText('', undefined)]).toEqual(['0, -79.38', '', '']);
});

it('reads security events in every shape of answer, and none from rubbish', () => {
  const list = [{ created_at: '2026-04-09T15:00:00Z', eventType: 'logout', user: {}, email: 'pat@north.ca', ip: '10.0.0.4' }, null];
  const event = { id: 1, time: '2026-04-09T15:00:00Z', type: 'logout', user: 'pat@north.ca', address: '10.0.0.4' };
  for (const answer of [list, { events: list }, { data: list }]) expect(readSecurityEvents(answer)).toEqual([event]);
  for (const answer of [null, 'busy', { events: 'none' }]) expect(readSecurityEvents(answer)).toEqual([]);
});
