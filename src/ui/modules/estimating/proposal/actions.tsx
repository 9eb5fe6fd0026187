/** The builder's output actions. Each returns whether the document is now stored in the Proposals register. */
import { clientOf } from '../../../../rules/projects/projects.ts';
import { api } from '../../../api.ts';
import { act, appContext, confirm, showDialog, toast } from '../../../kit/index.ts';
import { formatCadCents } from '../../../shared/proposals/parts.ts';
import { exportProposalPdf, proposalFileName, recordProposal } from '../../../shared/proposals/records.ts';
import { EmailDialog } from './email-dialog.tsx';
import { coveringMail, type ProposalDraft, proposalRow } from './rules.ts';

const nameOf = ({ estimate, project }: ProposalDraft) => estimate.name || project.name || 'estimate';

/** An estimate has one row in the register. A price that the client has accepted is not overwritten unasked. */
async function mayRecord(draft: ProposalDraft): Promise<boolean> {
  const row = proposalRow(draft, '');
  const stored = await act(() => api.getProposals(draft.project.id));
  if (!stored.ok) return false;
  const accepted = stored.value.find(
    ({ status, estimate_id, proposal_no }) => status === 'Accepted' && estimate_id === row.estimate_id && proposal_no === row.proposal_no,
  );
  const [was, now] = [accepted?.subtotal, row.subtotal].map(formatCadCents);
  if (!accepted || was === now) return true;
  return confirm({
    title: 'Replace the accepted proposal?',
    message: `Proposal ${row.proposal_no} was accepted at ${was} before tax. This one, at ${now}, would take its place in the Proposals tab.`,
    confirmLabel: 'Replace',
    cancelLabel: 'Keep accepted proposal',
    danger: true,
  });
}

export async function saveProposal(draft: ProposalDraft, html: string): Promise<boolean> {
  if (!(await mayRecord(draft))) return false;
  const messages = { busy: 'Saving proposal…', done: 'Proposal saved to Proposals tab', failed: 'Save failed' };
  return (await act(() => api.saveProposal(proposalRow(draft, html)), messages)).ok;
}

export async function printProposal(draft: ProposalDraft, html: string): Promise<boolean> {
  const printed = await act(() => exportProposalPdf(html, nameOf(draft)), {
    busy: 'Generating PDF…',
    failed: 'PDF export failed',
  });
  if (!printed.ok) return false;
  const recorded = appContext().mayWrite && (await mayRecord(draft)) && (await recordProposal(proposalRow(draft, html)));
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
  const recorded =
    (await mayRecord(draft)) &&
    (await recordProposal({
      ...proposalRow(draft, html),
      status: 'Sent',
      sent_to: sentTo,
      sent_at: new Date().toISOString(),
    }));
  toast.success(`Sent to ${sentTo}${recorded ? ' (recorded in Proposals tab)' : ''}`);
  return recorded;
}
