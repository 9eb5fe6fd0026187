import { expect, test } from 'vitest';
import {
  inPortfolio,
  isActualCostEntry,
  isApprovedCo,
  isClosedLien,
  isCountingBill,
  isIssuedClaim,
  isLiveBill,
  isLiveClaim,
  isLiveCommitment,
  isOpenRfi,
} from './statuses.ts';

test.each([
  [{ status: ' Paid ', category: 'subcontract' }, true],
  [{ status: 'pending', category: 'Labour' }, true],
  [{ status: 'pending', category: 'subcontract' }, false],
  [{ status: 'VOID', category: 'direct' }, false],
  [{ status: 'disputed', category: 'direct' }, false],
  [{ status: null, category: 'other' }, true],
  [{}, false],
])('%j counts as actual cost: %s', (entry, counts) => expect(isActualCostEntry(entry)).toBe(counts));

test('what a record without a status counts as', () => {
  const none = { status: null };
  expect([isLiveClaim(none), isIssuedClaim(none)]).toEqual([false, true]);
  expect([isLiveCommitment(none, 'order'), isLiveCommitment(none, 'subcontract')]).toEqual([false, true]);
  expect([isApprovedCo(none), isCountingBill(none), isLiveBill(none)]).toEqual([false, false, true]);
  expect([inPortfolio(none), isOpenRfi(none), isClosedLien(none)]).toEqual([true, true, false]);
});
