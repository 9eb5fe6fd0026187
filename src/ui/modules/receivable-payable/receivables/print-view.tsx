import { FileSpreadsheet, LayoutGrid, List, Pencil, Printer } from 'lucide-react';
import { useState } from 'react';
import type { SovLine } from '../../../../rules/billing/sov-lines.ts';
import { normalized, num } from '../../../../rules/values/values.ts';
import {
  ActionButton,
  type Column,
  companyMoney,
  EmptyState,
  type Project,
  SearchField,
  StatusBadge,
  Switch,
  Table,
  useStored,
} from '../../../kit/index.ts';
import type { ProgressClaim } from '../../../shared/billing/claim-invoice.ts';
import { printG702G703, printInvoice } from './actions.ts';
import { CLAIM_STATUSES } from './choices.ts';
import { holdbackOrDash } from './rules.ts';

/** The claim that was last opened or selected for printing. `lines` is set only if it was opened in the editor. */
export interface CurrentClaim {
  id?: number;
  lines?: readonly SovLine[];
}

const CHIPS = ['All', ...CLAIM_STATUSES.options.map(status => status.label)];
const LAYOUTS = [
  { layout: 'list', label: 'List', hint: 'Compact row layout', icon: <List /> },
  { layout: 'grid', label: 'Grid', hint: 'Card-grid layout with totals', icon: <LayoutGrid /> },
];

const Status = ({ claim }: { claim: ProgressClaim }) => <StatusBadge status={claim.status || 'draft'} of={CLAIM_STATUSES} />;

const COLUMNS: Column<ProgressClaim, number>[] = [
  { key: 'claim_number', label: 'Claim #', as: number => `#${number ?? '—'}` },
  { key: 'period_end', label: 'Period End' },
  { key: 'invoice_date', label: 'Submitted' },
  { key: 'net_amount', label: 'Net', align: 'right', as: companyMoney },
  { key: 'holdback_amount', label: 'Holdback', align: 'right', as: holdbackOrDash },
  { key: 'status', label: 'Status', show: claim => <Status claim={claim} /> },
  { width: 80, align: 'right', show: (claim, selectedId) => claim.id === selectedId && <span className="text-blue">Selected</span> },
];

const ClaimCard = ({ claim, selected, onSelect }: { claim: ProgressClaim; selected: boolean; onSelect: () => void }) => (
  <button type="button" className="card pick-card" aria-pressed={selected} onClick={onSelect}>
    <span className="line">
      <strong className="grow">Claim #{claim.claim_number ?? '—'}</strong>
      <Status claim={claim} />
    </span>
    <b>{companyMoney(claim.net_amount)}</b>
    <span>Period: {claim.period_end || '—'}</span>
    <span>Submitted: {claim.invoice_date || '—'}</span>
    {num(claim.holdback_amount) !== 0 && <span>Holdback: {companyMoney(claim.holdback_amount)}</span>}
  </button>
);

interface ClaimPrintViewProps {
  claims: readonly ProgressClaim[];
  project: Project;
  current?: CurrentClaim;
  onEdit: (claim: ProgressClaim) => unknown;
}

export function ClaimPrintView({ claims, project, current, onEdit }: ClaimPrintViewProps) {
  const [layout, setLayout] = useStored('hbk:ar-print-layout', 'list');
  const [selectedId, select] = useState(current?.id);
  const [search, setSearch] = useState('');
  const [chip, setChip] = useState('All');
  const claim = claims.find(({ id }) => id === selectedId) ?? claims[0];
  if (!claim)
    return <EmptyState icon={<Printer />} title="No claims to print yet" message="Add your first claim from the Claims List tab." />;

  const shown = claims.filter(
    ({ claim_number, notes, invoice_date, period_end, status }) =>
      normalized([claim_number, notes, invoice_date, period_end].join(' ')).includes(normalized(search)) &&
      (chip === 'All' || normalized(status) === normalized(chip)),
  );
  const toPrint = { claim, claims, project, edited: current?.id === claim.id && current.lines?.length ? current.lines : undefined };
  return (
    <div className="stack">
      <search className="filters">
        <SearchField placeholder="Search claim # or notes…" value={search} onChange={setSearch} />
        <Switch label="Status" names={CHIPS} value={chip} onChange={setChip} />
        <output className="quiet count">
          {shown.length}/{claims.length}
        </output>
        {LAYOUTS.map(({ label, hint, icon, layout: own }) => (
          <button
            key={own}
            type="button"
            className={`button ${own === layout ? 'tone-blue' : ''}`}
            title={hint}
            aria-pressed={own === layout}
            onClick={() => setLayout(own)}
          >
            {icon}
            {label}
          </button>
        ))}
      </search>
      {layout === 'grid' && shown.length > 0 ? (
        <div className="pick-cards">
          {shown.map(one => (
            <ClaimCard key={one.id} claim={one} selected={one === claim} onSelect={() => select(one.id)} />
          ))}
        </div>
      ) : (
        <div className="card">
          <Table
            label="Claims to print"
            columns={COLUMNS}
            data={shown}
            context={claim.id}
            selectedId={claim.id}
            onRowClick={({ id }) => select(id)}
            emptyMessage="No claims match your filters."
          />
        </div>
      )}
      <section className="card selected-claim" aria-label="Selected claim">
        <div className="line">
          <div className="grow">
            <h2>Claim #{claim.claim_number ?? '—'} preview</h2>
            <p className="quiet">
              Period {claim.period_end || '—'} · Net {companyMoney(claim.net_amount)} · Status {claim.status || 'draft'}
            </p>
          </div>
          <ActionButton label="Edit" icon={<Pencil />} run={() => onEdit(claim)} />
          <ActionButton tone="main" label="Progress Claim / Invoice" icon={<Printer />} run={() => printInvoice(toPrint)} />
          <ActionButton
            label="G702/G703"
            hint="AIA G702 Application + G703 Continuation Sheet"
            icon={<FileSpreadsheet />}
            run={() => printG702G703(toPrint)}
          />
        </div>
        <p className="quiet small" data-no-print>
          <strong>Tip:</strong> The printout lists what the claim bills. For the whole schedule of values, open the claim in the editor
          first (Edit button above), then return here.
        </p>
      </section>
    </div>
  );
}
