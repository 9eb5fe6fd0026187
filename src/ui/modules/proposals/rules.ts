import type { ProposalHead } from '../../../contract/proposals.ts';
import { sumMoney } from '../../../rules/values/money.ts';
import { countOf, safeJsonParse, searchable } from '../../../rules/values/values.ts';
import { choices } from '../../kit/data/choices.ts';

export const PROPOSAL_STATUSES = choices({ Draft: 'gray', Sent: 'blue', Accepted: 'green', Rejected: 'red', Expired: 'yellow' });

const NOT_OPEN = ['Rejected', 'Expired', 'Draft', 'Declined', 'Withdrawn'];

export const statusOf = (proposal: ProposalHead): string => proposal.status || 'Draft';

export const proposalCounts = (proposals: readonly ProposalHead[]) => ({
  openValue: sumMoney(proposals.filter(proposal => !NOT_OPEN.includes(statusOf(proposal))).map(proposal => proposal.total_amount)),
  sent: countOf(proposals, ({ status }) => status === 'Sent'),
  accepted: countOf(proposals, ({ status }) => status === 'Accepted'),
});

export function matchesSearch({ name, client_name, proposal_no, project_name, project_code }: ProposalHead, typed: string): boolean {
  return (
    !typed.trim() || [name, client_name, proposal_no, project_name, project_code].some(text => searchable(text).includes(searchable(typed)))
  );
}

/** Empty if the proposal covers all scopes of the estimate. */
export function scopesOf(proposal: ProposalHead): string[] {
  const scopes = safeJsonParse<unknown>(proposal.selected_scopes_json);
  return Array.isArray(scopes) ? scopes.map(String) : [];
}

/** `sent_at` keeps the time when the proposal was first marked as sent. */
export const statusChange = ({ id, sent_at }: ProposalHead, status: string, now: Date) => ({
  id,
  status,
  ...(status === 'Sent' && !sent_at && { sent_at: now.toISOString() }),
});
