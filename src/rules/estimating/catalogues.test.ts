import { expect, test } from 'vitest';
import { compRateForTrade, divisionsForTrade, labourRatesForTrade, scopeColour } from './catalogues.ts';

test('the defaults that a trade gives a project', () => {
  expect(divisionsForTrade('Roofing').map(division => division.id)).toEqual(['01', '07']);
  expect(divisionsForTrade('General Contracting')).toHaveLength(24);
  expect(divisionsForTrade('Ice rinks')).toHaveLength(26);
  expect(compRateForTrade('Masonry')).toMatchObject({ rate: 2.67, rateGroup: '761' });
  expect(compRateForTrade('Landscaping')).toMatchObject({ rate: 2, rateGroup: '---' });
  expect(labourRatesForTrade('Electrical')).toEqual({ union: 88, nonUnion: 62 });
  expect([scopeColour('Drywall'), scopeColour('drywall'), scopeColour('')]).toEqual(['#7c3aed', '#94a3b8', '#94a3b8']);
});
