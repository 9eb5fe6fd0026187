import { expect, it } from 'vitest';
import { keptRows, startState } from '../screens/filters.tsx';
import { asOptions, choices, option } from './choices.ts';

const STATUSES = choices({ Open: 'blue', on_hold: ['On Hold', 'yellow'] });

it.each([
  ['Open', 'Open', 'blue'],
  [' open', 'Open', 'blue'],
  ['ON_HOLD', 'On Hold', 'yellow'],
  ['Opened', 'Opened', 'gray'],
  [null, '', 'gray'],
])('a stored %j reads "%s" in %s', (stored, label, tone) => {
  expect([STATUSES.label(stored), STATUSES.tone(stored)]).toEqual([label, tone]);
});

it('matches rows to a choice regardless of spelling', () => {
  const rows = ['open', 'Open ', 'Opened', null].map(status => ({ status }));
  const kept = keptRows(rows, { ...startState(), picked: { status: 'Open' } }, { filters: { status: 'All' } });
  expect(kept).toEqual([{ status: 'open' }, { status: 'Open ' }]);
});

it('offers distinct, non-empty names from other records', () => {
  expect(asOptions(['Acme', null, option(null), '', 'Acme', option(3, 'Three')])).toEqual([option('Acme'), option(3, 'Three')]);
});
