import { expect, test } from 'vitest';
import { sumMoney } from '../values/money.ts';
import { phasedReleaseSchedule, progressiveReleaseSchedule, type StagedContract, scopeStagesFromBudget } from './progressive-release.ts';

const today = '2026-06-30';
const contract: StagedContract = { ccdcForm: '5A', totalContractValue: 1_000_000, holdbackRate: 0.1, province: 'ON' };

test.each<[Partial<StagedContract>, number, number, number]>([
  [{ percentComplete: 40 }, 0, 45_000, 5850],
  [{ percentComplete: 40, certifiedStages: ['mobilization'] }, 10_000, 35_000, 4550],
  [{ percentComplete: 100 }, 0, 90_000, 11_700],
  [{ percentComplete: 100, spDate: '2026-05-01' }, 0, 90_000, 11_700],
  [{ percentComplete: 100, spDate: '2026-05-30', province: 'QC' }, 0, 100_000, 5000],
  [{ ccdcForm: '5B', percentComplete: 100, costIncurredPct: 50 }, 0, 55_000, 7150],
  [{ percentComplete: 100, holdbackRate: 0 }, 0, 0, 0],
])('%j: %d released, %d eligible, %d tax', (inputs, totalAlreadyReleased, totalReleasable, taxOnNextRelease) =>
  expect(progressiveReleaseSchedule({ ...contract, ...inputs }, today)).toMatchObject({
    totalAlreadyReleased,
    totalReleasable,
    taxOnNextRelease,
  }),
);

test('stages from the budget are weighted by scope, and their tranches add up to what is held', () => {
  const customStages = scopeStagesFromBudget([
    { scope: 'Roofing ', original_budget: 100.1, percent_complete: 100 },
    { scope: 'Framing', original_budget: 300.3, completed_qty: 100, total_qty: 200, percent_complete: 100 },
    { scope: 'Roofing', original_budget: 200.2, percent_complete: 100 },
    { scope: '', original_budget: 300.3 },
    { scope: 'Unpriced', original_budget: 0 },
  ]);
  const { schedule } = progressiveReleaseSchedule({ ...contract, customStages }, today);
  expect(Object.fromEntries(schedule.map(stage => [stage.label, stage.status]))).toEqual({
    Framing: 'pending',
    Roofing: 'eligible',
    '(No Scope)': 'pending',
  });
  expect(sumMoney(schedule.map(stage => stage.releaseAmount))).toBe(100_000);
});

test.each([
  ['2026-05-01', true, 'released'],
  ['2026-05-01', false, 'pending'],
  ['2026-04-30', false, 'eligible'],
  ['', true, 'pending'],
])('a phase ready on "%s", marked released %s, is %s', (readyForTakeoverDate, released, status) =>
  expect(
    phasedReleaseSchedule([{ id: 1, label: '', contractValue: 50_000, readyForTakeoverDate, released }], 'NS', 0.1, today),
  ).toMatchObject([{ status, holdbackHeld: 5000, taxOnRelease: 700, totalOnRelease: 5700, taxLabel: 'HST 14%' }]),
);
