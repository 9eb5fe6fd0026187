import { BookText } from 'lucide-react';
import { useMemo } from 'react';
import { type LedgerLine, trialBalance } from '../../../rules/accounting/ledger.ts';
import { plainDate } from '../../../rules/values/dates.ts';
import { formatLedgerCad } from '../../../rules/values/money.ts';
import { sumOf } from '../../../rules/values/values.ts';
import { Card, type Column, choices, EmptyState, Skeleton, StatusBadge, Table } from '../../kit/index.ts';
import { moneyOrBlank } from '../../shared/accounting/statements.ts';
import { useLedger } from './use-ledger.ts';

const LEDGER_SOURCE_BADGES = choices({ journal: ['JE', 'purple'], ap: ['AP', 'orange'], ar: ['AR', 'green'], cost: ['Cost', 'gray'] });

const LEDGER_COLUMNS: Column<LedgerLine>[] = [
  { key: 'entry_date', label: 'Date', fit: true, as: plainDate },
  {
    key: 'account',
    label: 'Account / Description',
    least: '24rem',
    show: line => (
      <>
        <span className={line.credit ? 'account credited' : 'account'}>
          <StatusBadge status={line.source} of={LEDGER_SOURCE_BADGES} />
          {line.account}
        </span>
        <small title={line.description}>{line.description}</small>
      </>
    ),
  },
  { key: 'debit', label: 'Debit', align: 'right', fit: true, as: moneyOrBlank },
  { key: 'credit', label: 'Credit', align: 'right', fit: true, as: moneyOrBlank },
];

const BALANCE_COLUMNS: Column<{ account: string; balance: number }>[] = [
  { key: 'account', label: 'Account' },
  { label: 'Debit', align: 'right', value: ({ balance }) => Math.max(0, balance), as: moneyOrBlank },
  { label: 'Credit', align: 'right', value: ({ balance }) => Math.max(0, -balance), as: moneyOrBlank },
];

export function GeneralLedgerTab() {
  const { lines, loading, errors } = useLedger();
  const balances = useMemo(() => trialBalance(lines).filter(({ balance }) => Math.abs(balance) >= 0.005), [lines]);
  const total = useMemo(() => ({ debit: sumOf(lines, line => line.debit), credit: sumOf(lines, line => line.credit) }), [lines]);
  if (loading) return <Skeleton />;
  if (lines.length === 0) {
    const message = 'Cost entries, approved AP invoices, progress claims and journal entries appear here.';
    return errors.length > 0 ? null : <EmptyState icon={<BookText />} title="No ledger entries" message={message} />;
  }
  const difference = total.debit - total.credit;
  const verdict =
    Math.abs(difference) < 0.01 ? (
      <span className="text-green">✓ Debits = Credits</span>
    ) : (
      <span className="text-red">Out of balance by {formatLedgerCad(difference)}</span>
    );
  return (
    <div className="accounting stack">
      <div className="card ledger">
        <Table
          label="General Ledger"
          columns={LEDGER_COLUMNS}
          data={lines}
          total={total}
          totalLabel={<>Totals {verdict}</>}
          sortable={false}
          tall
        />
      </div>
      <h2>Trial Balance</h2>
      <Card padding={false}>
        <Table label="Trial Balance" columns={BALANCE_COLUMNS} data={balances} sortable={false} emptyMessage="" />
      </Card>
    </div>
  );
}
