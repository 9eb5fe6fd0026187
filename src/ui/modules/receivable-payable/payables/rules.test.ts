import { expect, test } from 'vitest';
import { addDaysIso } from '../../../../rules/values/dates.ts';
import { agedBills, amountEntryLabels, type Bill, payableTotals, proposeDueDate, splitBill } from './rules.ts';

const today = '2026-03-20';
const bill = (id: number, status: string, daysPastDue: number | null, more = {}) =>
  ({ id, status, total: 100, due_date: daysPastDue === null ? null : addDaysIso(today, -daysPastDue), ...more }) as Bill;

test('open bills are aged by calendar days', () => {
  const bills = [null, 0, 1, 30, 31, 90, 91].map((days, index) => bill(index, 'disputed', days));
  const aged = agedBills([...bills, bill(7, 'Paid', 5), bill(8, 'void', 5)], today);
  expect(aged.map(bucket => bucket.bills.map(({ id }) => id))).toEqual([[0, 1], [2, 3], [4], [5], [6]]);
});

test('the totals follow payments, hand-marked bills and bills stored without a total', () => {
  const bills = [
    bill(1, 'approved', 1),
    bill(2, 'paid', 9),
    bill(3, 'pending', 0, { total: 0, amount: 500, tax_amount: 65 }),
    bill(4, 'cancelled', 9),
    bill(5, 'draft', null),
  ];
  expect(payableTotals(bills, [{ invoice_id: 1, amount: 40 }], [], today)).toEqual({
    owing: 625,
    paid: 140,
    overdue: 60,
    anyOverdue: true,
    pending: 1,
  });
});

test.each([
  ['ON', 'included', { amount: 88.49, tax_amount: 11.51, total: 100, pst: 0 }, 'Net + HST added (13%)', 'HST (13%)'],
  ['QC', 'added', { amount: 100, tax_amount: 14.98, total: 114.98, pst: 0 }, 'Net + GST + QST added (15%)', 'GST + QST (14.975%)'],
  ['MB', 'added', { amount: 107, tax_amount: 5, total: 112, pst: 7 }, 'Net + GST + RST added (12%)', 'GST (5%)'],
  ['BC', 'none', { amount: 100, tax_amount: 0, total: 100, pst: 0 }, 'Net + GST + PST added (12%)', 'GST (5%)'],
] as const)('100 in %s, tax %s', (province, entry, stored, exclusive, recoverable) => {
  expect(splitBill(100, { province, isUS: false }, entry)).toEqual(stored);
  expect(amountEntryLabels(province)).toEqual({ exclusive, recoverable: `${recoverable} — recoverable ITC` });
});

test.each([
  ['empty', null, undefined, { due_date: '2027-01-12' }],
  ['proposed a digit ago', '2026-12-29', undefined, { due_date: '2027-01-12' }],
  ['typed', '2026-12-31', undefined, {}],
  ['stored', '2026-12-29', { due_date: '2026-12-29' }, {}],
])('a due date that is %s, when the invoice date changes', (_name, due_date, stored, changes) =>
  expect(proposeDueDate({ invoice_date: '2026-12-15', due_date }, { invoice_date: '2026-12-01', due_date }, stored)).toEqual(changes),
);
