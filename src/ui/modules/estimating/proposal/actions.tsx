/** The ways a proposal leaves the builder. Each answers whether the document is now stored in the Proposals register. */
import { clientOf } from '../../../../rules/projects/projects.ts';
import { api } from '../../../api.ts';
import { act, appContext, showDialog, toast } from '../../../kit/index.ts';
import { exportProposalPdf, proposalFileName, recordProposal } from '../../../shared/proposals/records.ts';
import { EmailDialog } from './email-dialog.tsx';
import { coveringMail, type ProposalDraft, proposalRow } from './rules.ts';

const nameOf = ({ estimate, project }: ProposalDraft) => estimate.name || project.name || 'estimate';

export async function saveProposal(draft: ProposalDraft, html: string): Promise<boolean> {
  const messages = { busy: 'Saving proposal…', done: 'Proposal saved to Proposals tab', failed: 'Save failed' };
  return (await act(() => api.saveProposal(proposalRow(draft, html)), messages)).ok;
}

export async function printProposal(draft: ProposalDraft, html: string): Promise<boolean> {
  const printed = await act(() => exportProposalPdf(html, nameOf(draft)), {
    busy: 'Generating PDF…',
    failed: 'PDF export failed',
  });
  if (!printed.ok) return false;
  const recorded = appContext().mayWrite && (await recordProposal(proposalRow(draft, html)));
  toast.success(recorded ? 'PDF saved + proposal recorded in Proposals tab' : 'PDF saved');
  return recorded;
}

export async function emailProposal(draft: ProposalDraft, html: string): Promise<boolean> {
  if (!clientOf(draft.project)) {
    toast.error('Set client name on project first');
    return false;
  }
  const start = coveringMail(draft);
  const proposal = { filename: `${proposalFileName(nameOf(draft))}.html`, content: html };
  const sentTo = await showDialog<string>(close => (
    <EmailDialog start={start} fallbackSubject={`Proposal — ${draft.project.name}`} proposal={proposal} close={close} />
  ));
  if (!sentTo) return false;
  const recorded = await recordProposal({
    ...proposalRow(draft, html),
    status: 'Sent',
    sent_to: sentTo,
    sent_at: new Date().toISOString(),
  });
  toast.success(`Sent to ${sentTo}${recorded ? ' (recorded in Proposals tab)' : ''}`);
  return recorded;
}
