import { toIsoDate } from '../../../../rules/values/dates.ts';
import { formatLedgerCad } from '../../../../rules/values/money.ts';
import { normalized, num } from '../../../../rules/values/values.ts';
import type { Row } from '../../../../schema/tables.ts';
import type { Project, Settings } from '../../../kit/data/app-context.ts';
import type { Tone } from '../../../kit/data/choices.ts';
import { orDash } from '../../../kit/data/formats.ts';
import { block } from '../../../kit/print/block.ts';
import { html } from '../../../kit/print/html.ts';
import { type PrintDocument, page } from '../../../kit/print/page.ts';

type Invoice = Row<'invoices'>;

const TONES: Record<string, Tone> = { paid: 'green', disputed: 'red', approved: 'blue', cancelled: 'gray' };
const money = orDash(formatLedgerCad);

const isOpen = (invoice: Invoice) => !['paid', 'cancelled'].includes(normalized(invoice.status));
const sum = (invoices: readonly Invoice[]) => invoices.reduce((total, invoice) => total + num(invoice.total), 0);

export interface Payables {
  invoices: readonly Invoice[];
  settings: Settings;
  project?: Project;
  today?: string;
}

/** The vendors' bills with what is still owed; one past its due date carries a warning sign. */
export function accountsPayable({ invoices, settings, project, today = toIsoDate(new Date()) }: Payables): PrintDocument {
  const isOverdue = (invoice: Invoice) => invoice.due_date && isOpen(invoice) && invoice.due_date.slice(0, 10) < today;
  return page({ title: 'Accounts Payable', settings, project, topic: 'invoice' }, [
    block.table(
      [
        { key: 'vendor_name', label: 'Vendor' },
        { key: 'invoice_number', label: 'Invoice #' },
        { key: 'invoice_date', label: 'Date' },
        { label: 'Due', value: invoice => (isOverdue(invoice) ? `${invoice.due_date} ⚠` : invoice.due_date) },
        { key: 'category', label: 'Category' },
        { key: 'amount', label: 'Amount', align: 'right', as: money },
        { key: 'tax_amount', label: 'Tax', align: 'right', as: money },
        { label: 'Total', align: 'right', value: invoice => html`<b>${money(invoice.total)}</b>` },
        { label: 'Status', value: ({ status }) => status && block.badge(status, TONES[normalized(status)] ?? 'yellow') },
      ],
      invoices,
      {
        foot: html`<tr class="total-row"><td colspan="5">Total (${invoices.length} invoices)</td><td colspan="2"></td><td class="right">${money(sum(invoices))}</td><td></td></tr>
<tr class="total-row"><td colspan="7">Outstanding</td><td class="right">${money(sum(invoices.filter(isOpen)))}</td><td></td></tr>`,
      },
    ),
  ]);
}
