import { afterAll, describe, expect, test, vi } from 'vitest';
import { ownerTax } from '../billing/claim-amounts.ts';
import { criticalDates, holdbackPeriodEnd, lienLawProfile } from '../law/jurisdictions.ts';
import { calcHoldback } from './holdback.ts';
import { holdbackReleaseTax } from './progressive-release.ts';

/** Periods from the first date cross a leap day and the spring change of clocks, those from the second the autumn change. */
const [WINTER, AUTUMN] = ['2024-02-15', '2025-10-15'];

afterAll(() => void vi.unstubAllEnvs());

describe.each(['America/St_Johns', 'America/Vancouver', 'Pacific/Auckland'])('on a clock in %s', zone => {
  // Holdback of 10,000; tax on a release of 1,000, recorded and by stages; last day of the holdback from both dates; prompt payment from the first.
  test.each([
    ['ON', 1000, 130, 130, '2024-04-15', '2025-12-14', '2024-03-14'],
    ['AB', 1000, 50, 50, '2024-04-15', '2025-12-14', '2024-03-14'],
    ['SK', 1000, 50, 50, '2024-03-26', '2025-11-24', '2024-03-14'],
    ['BC', 1000, 50, 50, '2024-04-10', '2025-12-09', null],
    ['MB', 750, 50, 50, '2024-04-15', '2025-12-14', '2024-03-14'],
    ['QC', 1000, 149.75, 50, '2024-03-16', '2025-11-14', null],
    ['NS', 1000, 140, 140, '2024-04-15', '2025-12-14', null],
    ['NB', 1000, 150, 150, '2024-04-15', '2025-12-14', null],
    ['NL', 1000, 150, 150, '2024-03-16', '2025-11-14', null],
    ['PE', 2000, 150, 150, '2024-04-15', '2025-12-14', null],
    ['NT', 1000, 50, 50, '2024-04-15', '2025-12-14', null],
    ['NU', 1000, 50, 50, '2024-03-31', '2025-11-29', null],
    ['YT', 1000, 50, 50, '2024-03-16', '2025-11-14', null],
  ])('%s', (province, holdback, recordedTax, stagedTax, fromWinter, fromAutumn, promptPaymentDeadline) => {
    vi.stubEnv('TZ', zone);
    expect(calcHoldback(10_000, province).holdback).toBe(holdback);
    expect([ownerTax(1000, { province, isUS: false }).total, holdbackReleaseTax(1000, province).tax]).toEqual([recordedTax, stagedTax]);
    expect([holdbackPeriodEnd(WINTER, province), holdbackPeriodEnd(AUTUMN, province)]).toEqual([fromWinter, fromAutumn]);
    expect(criticalDates(lienLawProfile(province), { substantialPerformance: WINTER, properInvoice: WINTER })).toMatchObject({
      // Only Ontario counts from the publication of the certificate.
      holdbackPeriodEnd: province === 'ON' ? '2024-04-22' : fromWinter,
      promptPaymentDeadline,
    });
  });
});
