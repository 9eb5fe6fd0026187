import { expect, test } from 'vitest';
import { approvedCoTotal, coPostings, coValue, isChangeOrderLine, signError } from './change-orders.ts';

test.each([
  [{ type: 'Deduction', co_value: 1200 }, -1200],
  [{ type: ' ADDITION ', co_value: -300 }, 300],
  [{ type: 'Owner Directed', co_value: -50 }, -50],
  [{ amount: '75' }, 75],
  [{ co_value: null, amount: 40 }, 40],
  [{ co_value: '', amount: 40 }, 0],
  [null, 0],
])('%j is worth %d', (changeOrder, value) => expect(coValue(changeOrder)).toBe(value));

test.each([
  ['Addition', -300, true],
  ['Deduction', 300, false],
  ['Deduct', -300, false],
  ['Deduct', 300, true],
])('a credit of type %s typed as %d is refused: %s', (type, co_value, refused) =>
  expect(Boolean(signError({ type, co_value }))).toBe(refused),
);

test('only approved change orders count', () => {
  const changeOrders = [
    { status: 'Approved', type: 'Addition', co_value: 50_000 },
    { status: 'approved', type: 'Credit', co_value: 20_000 },
    { status: 'pending', type: 'Addition', co_value: 9 },
  ];
  expect(approvedCoTotal(changeOrders)).toBe(30_000);
});

test('an approval lowers the contract by a deduction, in one line and one memo', () => {
  const deduction = { id: 3, co_number: '5', type: 'Deduction', co_value: 500, description: 'No canopy', scope: 'Roofing' };
  expect(coPostings(deduction, '2026-04-02')).toMatchObject({
    value: -500,
    line: { co_id: 3, description: 'CO-5: No canopy', scheduled_value: -500, division_id: null },
    memo: { entry_date: '2026-04-02', reference: 'CO-5', debit_account: 'Contract Backlog (memo)', amount: 500 },
  });
  expect(coPostings({ id: 3, co_value: 0 }, '2026-04-02')).toEqual({ value: 0, line: null, memo: null });
});

test.each([
  [{ co_id: 4, description: 'Canopy' }, true],
  [{ description: 'co-12: Canopy' }, true],
  [{ description: 'CO-ordination of trades' }, false],
  [{ description: null }, false],
])('%j was written by a change order: %s', (line, is) => expect(isChangeOrderLine(line)).toBe(is));
