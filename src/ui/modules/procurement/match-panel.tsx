import { useMemo, useState } from 'react';
import type { Id } from '../../../contract/operation.ts';
import { api } from '../../api.ts';
import { Badge, Banner, Collapsible, type Column, companyMoney, StatusBadge, Table, useRead } from '../../kit/index.ts';
import { MATCH_VERDICTS } from './choices.ts';
import { MATCH_TOLERANCE, matchOrders, type ThreeWayMatchRow } from './three-way-match.ts';

const COLUMNS: Column<ThreeWayMatchRow>[] = [
  { label: 'PO #', value: ({ po }) => po.po_number, fit: true },
  { label: 'Description', value: ({ po }) => po.description },
  { key: 'poAmt', label: 'PO Amount', as: companyMoney, align: 'right' },
  { key: 'invTotal', label: 'Invoice Total', as: companyMoney, align: 'right' },
  {
    key: 'invoiceVariance',
    label: 'Variance',
    align: 'right',
    as: variance => (variance === 0 ? '—' : `${Number(variance) > 0 ? '+' : ''}${companyMoney(variance)}`),
    tone: row => (Math.abs(row.invoiceVariance) > MATCH_TOLERANCE ? 'red' : 'green'),
  },
  { key: 'paidTotal', label: 'Paid', as: companyMoney, align: 'right' },
  { key: 'paymentGap', label: 'Payment Gap', as: gap => (Number(gap) > MATCH_TOLERANCE ? companyMoney(gap) : '—'), align: 'right' },
  { key: 'status', label: 'Status', fit: true, show: row => <StatusBadge status={row.status} of={MATCH_VERDICTS} /> },
];

const revealOnMount = (element: HTMLElement | null) => void element?.scrollIntoView({ block: 'nearest' });

export function ThreeWayMatchPanel({ projectId }: { projectId: Id | undefined }) {
  // Nothing is read before the first opening; from then on the badge stays up to date while folded.
  const [state, setState] = useState<'unread' | 'open' | 'folded'>('unread');
  const { data, loading, error } = useRead(api.threeWayMatch, state === 'unread' ? undefined : projectId);
  const rows = useMemo(() => (data ? matchOrders(data) : []), [data]);
  const count = (verdict: unknown) => rows.filter(row => row.status === verdict).length;
  const issues = count('discrepancy');
  return (
    <Collapsible
      className="procurement"
      onToggle={open => setState(open ? 'open' : 'folded')}
      summary={
        <>
          <strong>Three-Way Match (PO → Invoice → Payment)</strong>
          {issues > 0 && <Badge tone="red">{issues} issues</Badge>}
          <span className="quiet toggle" data-no-print>
            {state === 'open' ? '▲ Collapse' : '▼ Expand'}
          </span>
        </>
      }
    >
      {error && (
        <Banner tone="red" role="alert">
          Could not run three-way match: {error}
        </Banner>
      )}
      {loading && <p className="quiet">Analyzing POs, invoices, and payments…</p>}
      {data && (
        <div ref={revealOnMount} className="stack">
          {rows.length > 0 && (
            <p className="line">
              {MATCH_VERDICTS.options.map(({ value, label, tone }) => (
                <Badge key={value} tone={tone}>
                  {count(value)} {label}
                </Badge>
              ))}
            </p>
          )}
          <Table
            label="Three-Way Match"
            columns={COLUMNS}
            data={rows}
            rowTone={row => (row.status === 'discrepancy' ? 'red' : undefined)}
            emptyMessage="No POs to match. Create purchase orders first."
          />
        </div>
      )}
    </Collapsible>
  );
}
