import { expect, test } from 'vitest';
import type { Row } from '../../../../schema/tables.ts';
import { accountsPayable } from './print.ts';

test('only an open bill past its due date is marked, and neither cancelled bills nor what was paid or credited are added up', () => {
  const bill = (invoice_number: string, status: string, due_date: string) =>
    ({ id: invoice_number as unknown, invoice_number, status, due_date, total: 100 }) as Row<'invoices'>;
  const made = accountsPayable({
    settings: {},
    today: '2026-06-15',
    invoices: [
      bill('A', 'pending', '2026-06-14'),
      bill('B', 'Paid', '2026-06-14'),
      bill('C', 'disputed', '2026-06-15T00:00:00Z'),
      bill('D', 'cancelled', '2026-01-01'),
    ],
    outOf: 19,
    payments: [{ invoice_id: 'A', amount: 40 }],
    creditNotes: [{ invoice_id: 'A', amount: 10, tax_amount: 1.3 }],
  });
  expect(made.match(/[^>]*⚠/g)).toEqual(['2026-06-14 ⚠']);
  expect(made).toContain('Accounts Payable (4 of 19)');
  expect(made).toMatch(/Total \(4 invoices\).*\$300\.00/);
  expect(made).toContain('The total leaves out cancelled invoices.');
  expect(made).toMatch(/Outstanding.*\$148\.70/);
});
