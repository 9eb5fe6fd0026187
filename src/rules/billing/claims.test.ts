import { expect, test } from 'vitest';
import { claimDates, claimDueDate, claimNetOfTax, claimOwed } from './claims.ts';

test.each([
  [{ total_amount: 0, gross_amount: 500 }, 0],
  [{ gross_amount: 1130, tax_amount: 130 }, 1000],
  [{ claim_amount: 100, tax_amount: 130 }, 0],
  [{ gross_amount: -1130, tax_amount: -130 }, -1000],
  [null, 0],
])('%j bills %d before tax', (claim, net) => expect(claimNetOfTax(claim)).toBe(net));

test.each([
  ['part of it received', { net_amount: 10_300, settled: 300.1 }, 9_999.9],
  ['more credited than it billed', { net_amount: 100, settled: 130 }, 0],
  ['a credit', { net_amount: -2_060, settled: 0 }, -2_060],
  ['from before net amounts were stored', { net_amount: null, gross_amount: 1_000, holdback_amount: 100 }, 900],
])('the balance of a claim: %s', (_name, claim, owed) => expect(claimOwed(claim)).toBe(owed));

test.each([
  [{ due_date: '2026-02-03T00:00', invoice_date: '2026-01-01' }, 'ON', '2026-02-03'],
  [{ invoice_date: '2026-01-01', terms_days: 45 }, 'ON', '2026-01-29'],
  [{ invoice_date: 'soon', submitted_date: '2026-01-01', terms_days: 45 }, 'BC', '2026-02-15'],
  [{ claim_date: '2026-01-01', terms_days: 0 }, 'BC', '2026-01-31'],
  [{ terms_days: 30 }, 'ON', null],
])('%j in %s is due on %s', (claim, province, due) => expect(claimDueDate(claim, province)).toBe(due));

// Submitted by mistake and set back to draft. 2026-11-15 is today.
const draft = { status: 'draft', submitted_date: '2026-09-01', approved_date: '2026-09-02', due_date: '2026-10-02' };
const paid = { status: 'paid', submitted_date: '2026-09-01', approved_date: '2026-09-02', due_date: '2026-10-02', paid_date: '2026-09-28' };

test.each([
  ['set back from paid', paid, { status: 'submitted' }, { paid_date: null }],
  ['disputed, after its receipt was deleted', { ...paid, status: 'approved' }, { status: 'disputed' }, { paid_date: null }],
  ['with only its notes changed', { ...paid, approved_date: null }, {}, { approved_date: null, paid_date: '2026-09-28' }],
  ['paid again', { ...paid, status: 'submitted' }, { status: 'paid' }, { paid_date: '2026-11-15' }],
  ['paid again, after its receipt', { ...paid, status: 'approved' }, { status: 'paid' }, { paid_date: '2026-11-03' }, '2026-11-03'],
  ['payable in 45 days', { payment_terms: 'Net 45', terms_days: 30 }, { status: 'submitted', terms_days: 30 }, { due_date: '2026-12-30' }],
  ['payable at once', undefined, { status: 'approved', payment_terms: 'Due on Receipt' }, { due_date: '2026-11-15' }],
  [
    'reused for a later invoice',
    draft,
    { status: 'submitted', invoice_date: '2026-11-12' },
    { submitted_date: '2026-11-12', approved_date: null, due_date: '2026-12-12' },
  ],
  ['set to draft and back', { ...draft, invoice_date: '2026-09-01' }, { status: 'submitted' }, { due_date: '2026-10-02' }],
  [
    'entered as sent',
    undefined,
    { status: 'submitted', invoice_date: '2026-08-31' },
    { submitted_date: '2026-11-15', due_date: '2026-09-30' },
  ],
  [
    'entered with the day on which it was sent',
    undefined,
    { status: 'submitted', invoice_date: '2026-08-31', submitted_date: '2026-09-02' },
    { due_date: '2026-10-02' },
  ],
  [
    'due by its invoice, whose year is corrected',
    { status: 'submitted', submitted_date: '2026-11-15', invoice_date: '2025-08-31', due_date: '2025-09-30' },
    { invoice_date: '2026-08-31' },
    { submitted_date: '2026-11-15', due_date: '2026-09-30' },
  ],
  [
    'due by its approval, with another invoice date',
    { ...paid, invoice_date: '2026-08-30' },
    { invoice_date: '2026-08-31' },
    { due_date: '2026-10-02' },
  ],
  ['with days of its own', undefined, { status: 'approved', payment_terms: 'Net 45', terms_days: 10 }, { due_date: '2026-11-25' }],
])('the dates of a claim: %s', (_name, stored, incoming, dates, lastReceipt?: string) =>
  expect(claimDates(stored, incoming, '2026-11-15', lastReceipt)).toMatchObject(dates),
);
