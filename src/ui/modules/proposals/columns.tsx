import { Eye, FileDown, Trash2 } from 'lucide-react';
import type { ProposalHead } from '../../../contract/proposals.ts';
import { defaultRegion } from '../../../rules/projects/regions.ts';
import { mediumDate, storedMoment } from '../../../rules/values/dates.ts';
import { api } from '../../api.ts';
import { ActionButton, act, appContext, Badge, type Column, companyMoney, InlineStatusSelect, type Tone } from '../../kit/index.ts';
import { extraTaxName, proposalTaxName } from '../../shared/proposals/context.ts';
import { reprint } from './document.ts';
import { PROPOSAL_STATUSES, scopesOf, statusChange, statusOf } from './rules.ts';

const CHIP_TONES: Tone[] = ['green', 'blue', 'yellow', 'purple'];

function ScopeChips({ scopes }: { scopes: string[] }) {
  const hidden = scopes.slice(CHIP_TONES.length);
  return (
    <>
      {scopes.length === 0 && <Badge>All scopes</Badge>}
      {scopes.slice(0, CHIP_TONES.length).map((scope, index) => (
        <Badge key={index} tone={CHIP_TONES[index]} title={scope}>
          {scope}
        </Badge>
      ))}
      {hidden.length > 0 && (
        <span title={hidden.join(', ')}>
          <Badge>+{hidden.length} more</Badge>
        </span>
      )}
    </>
  );
}

const dateOf = (moment: unknown) => (moment ? mediumDate(storedMoment(String(moment))) : '—');

const twoLines = (first: string, second?: string | null) => (
  <>
    <span title={first}>{first}</span>
    {second && <small title={second}>{second}</small>}
  </>
);

function taxNote({ province, include_tax }: ProposalHead): string {
  const place = province || defaultRegion(appContext().settings);
  return include_tax === 1 ? `incl. ${proposalTaxName(place)}` : `${extraTaxName(place)} extra`;
}

const changeStatus = (proposal: ProposalHead, status: string) =>
  act(() => api.saveProposal(statusChange(proposal, status, new Date())), { done: `Status: ${status}`, failed: 'Status update failed' });

const deleteProposal = ({ id, name }: ProposalHead) =>
  act(() => api.deleteProposal(id), {
    ask: { title: 'Delete Proposal', message: `Delete "${name}"? This cannot be undone.`, confirmLabel: 'Delete', danger: true },
    done: 'Proposal deleted',
    failed: 'Delete failed',
  });

export const proposalColumns = (preview: (proposal: ProposalHead) => unknown, mayWrite: boolean): Column<ProposalHead>[] => [
  {
    key: 'name',
    label: 'Proposal',
    least: 'clamp(230px, 100vw - 930px, 480px)',
    show: proposal => (
      <>
        <button type="button" className="link cut" title={proposal.name} onClick={() => preview(proposal)}>
          {proposal.name}
        </button>
        <small className="scopes">
          {proposal.proposal_no && <span>{proposal.proposal_no}</span>}
          <ScopeChips scopes={scopesOf(proposal)} />
        </small>
      </>
    ),
  },
  {
    key: 'project_name',
    label: 'Project',
    show: ({ project_name, project_code, bid_id }) => twoLines(project_name || (bid_id ? 'Bid-stage (no project)' : '—'), project_code),
  },
  { key: 'client_name', label: 'Client' },
  {
    key: 'total_amount',
    label: 'Amount',
    align: 'right',
    as: companyMoney,
    show: proposal => twoLines(companyMoney(proposal.total_amount), taxNote(proposal)),
  },
  {
    key: 'status',
    label: 'Status',
    show: proposal => (
      <InlineStatusSelect
        value={statusOf(proposal)}
        options={PROPOSAL_STATUSES.options}
        disabled={!mayWrite}
        onChange={status => changeStatus(proposal, status)}
      />
    ),
  },
  { key: 'created_at', label: 'Created', fit: true, as: dateOf },
  { key: 'sent_at', label: 'Sent', width: 110, show: ({ sent_at, sent_to }) => twoLines(dateOf(sent_at), sent_at && sent_to) },
  {
    label: 'Actions',
    align: 'right',
    sort: false,
    paper: false,
    show: proposal => (
      <span className="row-actions">
        <ActionButton iconOnly label="Preview proposal" icon={<Eye />} run={() => preview(proposal)} />
        <ActionButton iconOnly label="Re-print as PDF" icon={<FileDown />} run={() => reprint(proposal)} />
        {mayWrite && <ActionButton iconOnly tone="danger" label="Delete proposal" icon={<Trash2 />} run={() => deleteProposal(proposal)} />}
      </span>
    ),
  },
];
