import { expect, it } from 'vitest';
import {
  bankLedgerLines,
  bankRecDifference,
  computeReconciliation,
  reconciledItemChanges,
  statementPeriod,
} from './bank-reconciliation.ts';
import { buildProjectLedger } from './ledger.ts';

const journalEntries = [
  { id: 1, entry_date: '2025-01-10', amount: 1000, debit_account: 'Cash', credit_account: 'Loan Payable' },
  { id: 2, entry_date: '2025-02-03', amount: 250.1, debit_account: 'Material Expense', credit_account: 'Bank' },
  { id: 3, entry_date: '2025-02-20', amount: 80, debit_account: 'Bank', credit_account: 'Revenue' },
  { id: 4, entry_date: '2025-03-01', amount: 5, debit_account: 'Bank', credit_account: 'Revenue' },
];
const linesOf = (entries: typeof journalEntries) => bankLedgerLines(buildProjectLedger({ journalEntries: entries }));
const lines = linesOf(journalEntries);
const january = {
  id: 1,
  status: 'completed',
  statement_date: '2025-01-31',
  statement_balance: 1000,
  cleared_items: JSON.stringify([lines[0]]),
};

it("opens with the previous ending balance and counts only ticks on this statement's lines", () => {
  const period = statementPeriod(lines, [january], '2025-02-28');
  expect(period).toMatchObject({ candidates: [{ amount: -250.1 }, { amount: 80 }], bookBalance: 829.9, dateError: undefined });

  const entry = { opening: 7, ticked: new Set([lines[0].key, lines[1].key, lines[3].key]) };
  expect(computeReconciliation(period, { ...entry, ending: 749.9 })).toMatchObject({
    opening: 1000,
    balanced: true,
    openDeposits: 80,
    openPayments: 0,
  });
  expect(computeReconciliation(period, { ...entry, ending: 749.89 })).toMatchObject({ difference: -0.01, balanced: false });
  expect(statementPeriod(lines, [january], '2025-01-31').dateError).toBe(
    'Statement date must be after the last reconciliation (2025-01-31)',
  );
});

it('accepts an ending balance of 0 but not an empty one', () => {
  const balanced = (ending: number | null) =>
    computeReconciliation(statementPeriod([], [], ''), { ending, opening: 0, ticked: new Set() }).balanced;
  expect([balanced(0), balanced(null)]).toEqual([true, false]);
});

it('finds cleared items that were changed or deleted since', () => {
  expect(reconciledItemChanges(lines, [january])).toEqual([]);
  expect(reconciledItemChanges(linesOf([{ ...journalEntries[0], amount: 900 }]), [january])).toMatchObject([{ was: 1000, now: 900 }]);
  expect(reconciledItemChanges([], [january])).toMatchObject([{ rec_date: '2025-01-31', now: undefined }]);
});

it('compares a statement with the cleared items to the cent', () => {
  const items = [{ amount: 0.1 }, { amount: 0.2 }, { amount: -50 }];
  expect(bankRecDifference(100, items, 50.3)).toBe(0);
  expect(bankRecDifference(100, items, 50.31)).toBe(0.01);
});
