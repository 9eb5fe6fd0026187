import { expect, test } from 'vitest';
import {
  claimNetOfTax,
  claimPosition,
  claimTotals,
  deferredShare,
  includesTax,
  laterClaims,
  nextClaimNumber,
  ownerTaxLines,
  releaseTax,
  type TaxPlace,
  taxPlaceOf,
} from './claim-amounts.ts';

const at = (province: string, isUS = false): TaxPlace => ({ province, isUS });

test.each([
  ['Ontario', 10_000, 10, at('ON'), [1000, 1170, 11_170, 10_170]],
  ['Québec', 10_000, 10, at('QC'), [1000, 1347.75, 11_347.75, 10_347.75]],
  ['British Columbia charges owners no PST', 10_000, 10, at('BC'), [1000, 450, 10_450, 9450]],
  ['a province without rules', 10_000, 10, at('XX'), [1000, 1170, 11_170, 10_170]],
  ['the United States', 10_000, 10, at('TX', true), [1000, 0, 10_000, 9000]],
  ['a typed tax', 10_000, 10, 825, [1000, 825, 10_825, 9825]],
  ['no holdback', 10_000, 0, at('ON'), [0, 1300, 11_300, 11_300]],
  ['a holdback below 0', 10_000, -5, at('ON'), [0, 1300, 11_300, 11_300]],
  ['a holdback above 100', 10_000, 120, at('ON'), [10_000, 0, 10_000, 0]],
  ['half a cent', 100.5, 0, at('AB'), [0, 5.03, 105.53, 105.53]],
  ['a credit undoes it exactly', -100.5, 0, at('AB'), [0, -5.03, -105.53, -105.53]],
  ['a credit gives holdback back', -10_000, 10, at('ON'), [-1000, -1170, -11_170, -10_170]],
])('%s', (_name, work, pct, tax, expected) => {
  const totals = claimTotals(work, pct, tax);
  expect([totals.holdback, totals.tax, totals.gross, totals.net]).toEqual(expected);
});

test.each([
  [{ total_amount: 0, gross_amount: 500 }, 0],
  [{ gross_amount: 1130, tax_amount: 130 }, 1000],
  [{ claim_amount: 100, tax_amount: 130 }, 0],
  [{ gross_amount: -1130, tax_amount: -130 }, -1000],
  [null, 0],
])('%j bills %d before tax', (claim, net) => expect(claimNetOfTax(claim)).toBe(net));

test.each([
  ['CA', null, at('ON')],
  ['CA', 'TX', at('TX', true)],
  ['US', null, at('TX', true)],
  ['US', 'ON', at('ON', true)],
])('in the market %s, a job in %s is taxed %j', (market, province, place) => expect(taxPlaceOf({ province }, { market })).toEqual(place));

test.each([
  [1170, at('ON'), { 'HST 13%': 1170 }],
  [450, at('MB'), { 'GST 5%': 450 }],
  [1080, at('MB'), { 'GST 5%': 450, 'RST 7%': 630 }],
  [1347.75, at('QC'), { 'GST 5%': 450, 'QST 9.975%': 897.75 }],
  [-0.1, at('QC'), { 'GST 5%': -0.03, 'QST 9.975%': -0.07 }],
  [1170, at('QC'), { 'HST 13%': 1170 }],
  [450, at('QC'), { 'GST 5%': 450 }],
  [1347.75, at('ON'), { 'GST 5%': 450, 'QST 9.975%': 897.75 }],
  [825, at('ON'), { 'HST 13%': 825 }],
  [825, at('TX', true), { 'Sales tax': 825 }],
  [0, at('ON'), {}],
])('a stored tax of %d in %j is itemised as %j', (tax, place, rows) =>
  expect(Object.fromEntries(ownerTaxLines(tax, place, 9000, 10_000).map(row => [row.label, row.amount]))).toEqual(rows),
);

/** A claim for 10,000 with this tax, of which 1,000 is held back. */
const taxed = (tax_amount: number, fields = {}) => ({
  gross_amount: 10_000 + tax_amount,
  tax_amount,
  holdback_amount: 1000,
  status: 'paid',
  ...fields,
});
test.each([
  ['the tax of the work less holdback', 'ON', [taxed(1170)], 1],
  ['no tax', 'ON', [taxed(0)], 0],
  ['the tax of all of the work', 'ON', [taxed(1300)], 0],
  ['one of each, and a draft', 'ON', [taxed(1170), taxed(1300), taxed(1170, { status: 'draft' })], 0.5],
  ["another province's tax", 'AB', [taxed(1170), taxed(1300)], 0.5],
  ['GST and PST', 'SK', [taxed(990), taxed(1100)], 0.5],
  ['nothing', 'ON', [], 0],
  ['one of each, whose deferred tax was charged', 'ON', [taxed(1170), taxed(1300)], 0, [{ amount: 1000, tax_amount: 130 }]],
  ['one of each, released without tax', 'ON', [taxed(1170), taxed(1300)], 1, [{ amount: 1000, tax_amount: 0 }]],
])('after claims with %s in %s, holdback bears tax on a share', (_name, province, claims, share, earlier = []) =>
  expect(deferredShare(claims, province, earlier)).toBe(share),
);

test.each([
  ['GST', [taxed(450)], 50],
  ['GST and PST', [taxed(1080)], 120],
  ['both at the rates of Saskatchewan', [taxed(990)], 120],
  ['both, once on all of the work', [taxed(1080), taxed(1200)], 60, [{ amount: 1000, tax_amount: 60 }]],
])('after claims with %s in British Columbia, a release of 1,000 charges that, too', (_name, claims, tax, earlier = []) =>
  expect(releaseTax(1000, claims, at('BC'), earlier)).toBe(tax),
);

test.each([
  [{ tax_excluded: 0, tax_amount: 0 }, true],
  [{ tax_excluded: 1, tax_amount: 13 }, false],
  [{ tax_excluded: null, tax_amount: 13 }, true],
  [{ tax_excluded: null, tax_amount: 0 }, false],
])('%j includes tax: %s', (claim, included) => expect(includesTax(claim)).toBe(included));

test.each([
  ['a new claim', { claim_number: 1 }, []],
  ['an earlier claim', { id: 1, claim_number: 1 }, [2]],
  ['the last that is not void', { id: 2, claim_number: 2 }, []],
  ['an earlier claim raised to the highest number', { id: 1, claim_number: 9 }, [2]],
])('the claims that bill on from %s', (_name, claim, later) => {
  const claims = ['paid', 'draft', 'Void'].map((status, index) => ({ id: index + 1, claim_number: index + 1, status }));
  expect(laterClaims(claim, claims).map(other => other.id)).toEqual(later);
});

test.each([
  [[], 1],
  [[7], 8],
  [[1, 2, 2], 3],
  [[null, null], 3],
])('after the claims %j comes number %d', (numbers, next) =>
  expect(nextClaimNumber(numbers.map(claim_number => ({ claim_number })))).toBe(next),
);

test('a payment application counts the issued claims before it, and itself even as a draft', () => {
  const claim = (id: number, claim_number: number, status: string | null, work: number) => ({
    id,
    claim_number,
    status,
    gross_amount: work * 1.117,
    tax_amount: work * 0.117,
    holdback_amount: work / 10,
  });
  const current = claim(5, 4, 'draft', 10_000);
  const others = [claim(1, 1, 'paid', 20_000), claim(2, 2, null, 30_000), claim(3, 3, 'voided', 7), claim(4, 4, 'paid', 7)];
  expect(claimPosition(current, [...others, current, claim(6, 5, 'paid', 7)])).toEqual({
    completed: 60_000,
    retained: 6000,
    retainedPct: 10,
    earned: 54_000,
    previouslyCertified: 45_000,
    nowDue: 9000,
  });
});
