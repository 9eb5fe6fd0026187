import { expect, test } from 'vitest';
import type { Row } from '../../../../schema/tables.ts';
import { accountsPayable } from './print.ts';

test('only an open bill past its due date is marked and owed', () => {
  const bill = (invoice_number: string, status: string, due_date: string) =>
    ({ invoice_number, status, due_date, total: 100 }) as Row<'invoices'>;
  const made = accountsPayable({
    settings: {},
    today: '2026-06-15',
    invoices: [
      bill('A', 'pending', '2026-06-14'),
      bill('B', 'Paid', '2026-06-14'),
      bill('C', 'draft', '2026-06-15T00:00:00Z'),
      bill('D', 'cancelled', '2026-01-01'),
    ],
  });
  expect(made.match(/[^>]*⚠/g)).toEqual(['2026-06-14 ⚠']);
  expect(made).toMatch(/Total \(4 invoices\).*\$400\.00/);
  expect(made).toMatch(/Outstanding.*\$200\.00/);
});
