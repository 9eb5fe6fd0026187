import { expect, test } from 'vitest';
import { claimDates, claimDueDate, invoiceDueDate } from './claim-dates.ts';

test.each([
  [{ due_date: '2026-02-03T00:00', invoice_date: '2026-01-01' }, 'ON', '2026-02-03'],
  [{ invoice_date: '2026-01-01', terms_days: 45 }, 'ON', '2026-01-29'],
  [{ invoice_date: 'soon', submitted_date: '2026-01-01', terms_days: 45 }, 'BC', '2026-02-15'],
  [{ claim_date: '2026-01-01', terms_days: 0 }, 'BC', '2026-01-31'],
  [{ terms_days: 30 }, 'ON', null],
])('%j in %s is due on %s', (claim, province, due) => expect(claimDueDate(claim, province)).toBe(due));

test.each([
  ['Net 15', '2025-03-01', '2025-03-16'],
  ['Due on Receipt', '2025-03-01', '2025-03-01'],
  [null, '2024-02-01', '2024-03-02'],
  ['Net 45', null, '2026-02-15'],
])('terms %s from %s: due %s', (payment_terms, invoice_date, due) =>
  expect(invoiceDueDate({ payment_terms, invoice_date }, '2026-01-01')).toBe(due),
);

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
