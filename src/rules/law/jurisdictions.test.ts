import { expect, test } from 'vitest';
import {
  appliedRulesStamp,
  criticalDates,
  getProvinceHoldbackProfile,
  getProvinceHoldbackSummary,
  getProvinceTaxRules,
  getUsRetainageRule,
  holdbackPeriodEnd,
  holdbackRateFor,
  isPromptPaymentInForce,
  jurisdictionRows,
  lienLawProfile,
  lienPeriodDaysFor,
  provinceTermFacts,
  rulesChangelog,
  statuteCitationFor,
} from './jurisdictions.ts';

const now = new Date('2026-12-24T10:00:00Z');

test.each([
  ['ON', 0.1, 60, true],
  ['AB', 0.1, 60, true],
  ['SK', 0.1, 40, true],
  ['BC', 0.1, 45, false],
  ['MB', 0.075, 60, true],
  ['QC', 0.1, 30, false],
  ['NS', 0.1, 60, false],
  ['NB', 0.1, 60, false],
  ['NL', 0.1, 30, false],
  ['PE', 0.2, 60, false],
  ['NT', 0.1, 60, false],
  ['NU', 0.1, 45, false],
  ['YT', 0.1, 30, false],
])('%s holds back %d, bars liens after %d days, has prompt payment: %s', (code, rate, days, prompt) => {
  expect([holdbackRateFor(code), lienPeriodDaysFor(code), isPromptPaymentInForce(code)]).toEqual([rate, days, prompt]);
  expect(getProvinceTaxRules(code)).not.toBeNull();
});

test('an unknown jurisdiction code gets the fallback of each lookup', () => {
  expect([holdbackRateFor('PEI'), lienPeriodDaysFor('on'), statuteCitationFor('TX'), isPromptPaymentInForce(null)]).toEqual([
    null,
    null,
    null,
    false,
  ]);
  // Ontario's figures under the code asked for, without its prompt payment
  expect(getProvinceHoldbackSummary('TX')).toMatchObject({ rate: 0.1, days: 60, promptPaymentInForce: false });
  expect(getProvinceHoldbackProfile('TX', now)).toMatchObject({ province: 'TX', audit: { province: 'TX', statuteCitation: null } });
  // Ontario's whole record
  expect(lienLawProfile('tx')).toMatchObject({ code: 'TX', isON: false, lienDays: 60, promptDays: 28, subDays: 7, disputeDays: 14 });
  expect(provinceTermFacts('ZZ')).toMatchObject({ province: 'Ontario', ownerDays: 28, wcb: 'the provincial workers’ compensation board' });
  expect(getUsRetainageRule('ZZ')).toEqual(getUsRetainageRule('TX'));
});

test.each([
  ['2025-03-01', 'ON', '2025-04-30'],
  ['2025-03-01', 'SK', '2025-04-10'],
  ['2025-03-01', 'QC', '2025-03-31'],
  ['2025-03-01', 'BC', '2025-04-25'],
  ['2027-03-01', 'TX', '2027-03-31'],
  ['2027-03-01', 'XX', '2027-04-30'],
  ['', 'ON', null],
])('holdback certified on %s in %s is kept until %s', (date, code, end) => expect(holdbackPeriodEnd(date, code)).toBe(end));

test.each([
  [
    'ON',
    { substantialPerformance: '2026-03-02', properInvoice: '2026-03-02' },
    {
      publicationDeadline: '2026-03-09',
      lienFromSP: '2026-05-08',
      lienPeriodEnd: '2026-05-08',
      promptPaymentDeadline: '2026-03-30',
      disputePeriodEnd: '2026-03-16',
    },
  ],
  [
    'SK',
    { substantialPerformance: '2026-03-02', lastWork: '2026-03-20' },
    { publicationDeadline: null, lienFromSP: '2026-04-11', lienFromLastWork: '2026-04-29', lienPeriodEnd: '2026-04-29' },
  ],
  [
    'BC',
    { lastWork: '2026-03-20', properInvoice: '2026-03-02' },
    { lienPeriodEnd: '2026-05-04', holdbackPeriodEnd: '2026-05-14', promptPaymentDeadline: null, disputePeriodEnd: null },
  ],
  // A lien of one's own can be lost six weeks before the holdback is free.
  [
    'ON',
    { substantialPerformance: '2027-12-31', lastWork: '2028-02-15' },
    { ownLienEnd: '2028-02-29', lienPeriodEnd: '2028-04-15', holdbackPeriodEnd: '2028-04-15' },
  ],
])('the critical dates of %s', (province, given, dates) => expect(criticalDates(lienLawProfile(province), given)).toMatchObject(dates));

test('laws and rates as the settings list them', () => {
  const rows = jurisdictionRows();
  expect(rows.map(row => row.code).join()).toBe('ON,AB,SK,BC,MB,QC,NS,NB,NL,PE,NT,NU,YT');
  const row = (code: string) => rows.find(found => found.code === code)!;
  expect(row('MB')).toMatchObject({ holdback: '7.5%', taxLabel: 'GST 5% + RST 7%', promptPayment: 'In force since 2025-04-01' });
  expect(row('QC').promptPayment).toBe('Not in force');
  expect([row('ON').links.length, row('BC').links.length]).toEqual([2, 3]);
  expect(rulesChangelog().map(({ version, source }) => `${version} ${source}`)).toEqual([
    '2026.12.0 Lien & prompt payment',
    '2026.12.0 Sales tax',
    '2026.05.0 Lien & prompt payment',
    '2026.05.0 Sales tax',
    '2026.01.0 Lien & prompt payment',
    '2026.01.0 Sales tax',
  ]);
  expect(appliedRulesStamp('PE', now)).toMatchObject({ rulesVersion: '2026.12.0', appliedAt: '2026-12-24T10:00:00.000Z' });
});
