import { expect, test } from 'vitest';
import { agingBucket, claimOwed, claimSettlement, invoiceSettlement, settlementFinder } from './settlement.ts';

const receipt = (amount: number) => [
  { claim_id: '7', amount },
  { claim_id: 8, amount: 5 },
  { invoice_id: 7, amount: 5 },
];
const credit = [{ claim_id: 7, amount: 25, tax_amount: 5 }];

test.each([
  ['nothing recorded', { status: 'Submitted' }, [], [], { paid: 0, outstanding: 100, state: 'submitted' }],
  ['marked paid by hand', { status: 'PAID ' }, [], [], { paid: 100, outstanding: 0, state: 'paid' }],
  ['marked paid, with a credit', { status: 'paid' }, [], credit, { paid: 70, credited: 30, outstanding: 0, state: 'paid' }],
  ['marked paid, partly received', { status: 'paid' }, receipt(40), [], { paid: 40, outstanding: 60, state: 'partial' }],
  ['a cent short', {}, receipt(99.99), [], { outstanding: 0.01, state: 'partial' }],
  ['overpaid', {}, receipt(120), [], { outstanding: 0, state: 'paid' }],
  ['cancelled', { status: 'cancelled' }, receipt(40), [], { paid: 40, outstanding: 0, state: 'cancelled' }],
  ['a stored net of 0', { net_amount: 0, gross_amount: 50 }, [], [], { due: 0, state: 'paid' }],
  ['a credit', { net_amount: -100, status: 'submitted' }, [], [], { outstanding: -100, state: 'submitted' }],
  ['a credit that was paid out', { net_amount: -100, status: 'paid' }, [], [], { paid: -100, outstanding: 0, state: 'paid' }],
  ['no net', { net_amount: '', gross_amount: 50, holdback_amount: 5 }, [], [], { due: 45 }],
])('a claim: %s', (_name, fields, payments, notes, expected) => {
  const claim = { id: 7, net_amount: 100, ...fields };
  expect(claimSettlement(claim, payments, notes)).toMatchObject(expected);
  expect(settlementFinder('claim', payments, notes)(claim)).toMatchObject(expected);
});

test.each(['', 0])('a bill with a total of "%s" is due its amount and tax', total => {
  expect(invoiceSettlement({ id: 7, total, amount: 100, tax_amount: 13 }, receipt(40))).toMatchObject({ due: 113, outstanding: 108 });
});

test('aging buckets end on days 0, 30, 60 and 90', () => {
  expect([null, -40, 0, 1, 30, 31, 60, 61, 90, 91, 400].map(agingBucket)).toEqual([0, 0, 0, 1, 1, 2, 2, 3, 3, 4, 4]);
});

test.each([
  ['part of it received', { net_amount: 10_300, settled: 300.1 }, 9_999.9],
  ['more credited than it billed', { net_amount: 100, settled: 130 }, 0],
  ['a credit', { net_amount: -2_060, settled: 0 }, -2_060],
  ['from before net amounts were stored', { net_amount: null, gross_amount: 1_000, holdback_amount: 100 }, 900],
])('the balance of a claim: %s', (_name, claim, owed) => expect(claimOwed(claim)).toBe(owed));
