import { clearedItems } from '../../../rules/accounting/bank-reconciliation.ts';
import { buildProjectLedger } from '../../../rules/accounting/ledger.ts';
import { provinceOf } from '../../../rules/projects/projects.ts';
import { plainDate } from '../../../rules/values/dates.ts';
import { formatLedgerCad } from '../../../rules/values/money.ts';
import type { Row } from '../../../schema/tables.ts';
import { block, type Html, type PrintDocument, type Project, page, type Settings } from '../../kit/index.ts';
import type { PageSetup } from '../../kit/print/paper.ts';
import type { BookRecords } from '../../shared/accounting/books.ts';
import { marginText, moneyOrBlank, statement, taxName, taxRegimeText } from '../../shared/accounting/statements.ts';
import { financialSummary } from './rules.ts';

interface Letterhead {
  project: Project | undefined;
  settings: Settings;
}

const ledgerBlocks = (records: BookRecords) => [
  block.table(
    [
      { label: 'Date', value: line => plainDate(line.entry_date) },
      { key: 'account', label: 'Account' },
      { key: 'description', label: 'Description' },
      { key: 'debit', label: 'Debit', align: 'right', as: moneyOrBlank },
      { key: 'credit', label: 'Credit', align: 'right', as: moneyOrBlank },
    ],
    buildProjectLedger(records),
  ),
];

function summaryBlocks(records: BookRecords, province: string) {
  const summary = financialSummary(buildProjectLedger(records));
  const tax = taxName(province);
  return [
    block.heading('Profit & Loss', 3),
    statement([
      ['Total Revenue', formatLedgerCad(summary.revenue)],
      ['Total Expenses', formatLedgerCad(summary.cost)],
      ['Gross Profit', formatLedgerCad(summary.profit), 'total'],
      ['Profit Margin', marginText(summary), 'total'],
    ]),
    block.heading('Tax Position', 3),
    block.paragraph(`${province} — ${taxRegimeText(province)}`),
    statement([
      [`${tax} Collected (AR)`, formatLedgerCad(summary.taxCollected)],
      [`${tax} Paid (AP)`, formatLedgerCad(summary.taxPaid)],
      ['Net Tax Position', formatLedgerCad(summary.netTax), 'total'],
    ]),
  ];
}

const journalBlocks = ({ journalEntries }: BookRecords) => [
  block.table(
    [
      { label: 'Date', value: entry => plainDate(entry.entry_date) },
      { key: 'reference', label: 'Ref' },
      { key: 'description', label: 'Description' },
      { key: 'debit_account', label: 'Debit Acct' },
      { key: 'credit_account', label: 'Credit Acct' },
      { key: 'amount', label: 'Amount', align: 'right', as: formatLedgerCad },
      { key: 'type', label: 'Type', as: type => String(type ?? '') },
    ],
    journalEntries,
  ),
];

const TAB_BLOCKS: Record<string, (records: BookRecords, province: string) => Html[]> = {
  'General Ledger': ledgerBlocks,
  'Financial Summary': summaryBlocks,
  'Journal Entries': journalBlocks,
  'Bank Reconciliation': () => [
    block.paragraph('Print a saved reconciliation from the printer icon in its row under “Completed reconciliations”.'),
  ],
};

export const accountingTabDocument = (tab: string, records: BookRecords, frame: Letterhead & PageSetup): PrintDocument =>
  page(
    { ...frame, title: `${tab} — ${frame.project?.name ?? ''}`, topic: 'financial' },
    TAB_BLOCKS[tab](records, provinceOf(frame.project)),
  );

type Reconciliation = Row<'bank_reconciliations'>;

export const reconciledBy = ({ reconciled_by, completed_at }: Reconciliation): string =>
  `${reconciled_by || '—'} · ${plainDate(completed_at)}`;

export const bankReconciliationDocument = (reconciliation: Reconciliation, frame: Letterhead): PrintDocument =>
  page({ ...frame, title: `Bank Reconciliation ${reconciliation.statement_date} — ${frame.project?.name ?? ''}`, topic: 'financial' }, [
    statement([
      ['Statement date', plainDate(reconciliation.statement_date)],
      ['Opening balance', formatLedgerCad(reconciliation.opening_balance)],
      ['Cleared this statement', formatLedgerCad(reconciliation.cleared_total)],
      ['Statement ending balance', formatLedgerCad(reconciliation.statement_balance), 'total'],
      reconciliation.book_balance !== null && ['Book balance at statement date', formatLedgerCad(reconciliation.book_balance)],
      ['Reconciled by', reconciledBy(reconciliation)],
    ]),
    block.table(
      [
        { label: 'Date', value: item => plainDate(item.date) },
        { key: 'description', label: 'Cleared item' },
        { label: 'Deposit', align: 'right', value: item => Math.max(0, item.amount), as: moneyOrBlank },
        { label: 'Payment', align: 'right', value: item => Math.max(0, -item.amount), as: moneyOrBlank },
      ],
      clearedItems(reconciliation),
    ),
  ]);
