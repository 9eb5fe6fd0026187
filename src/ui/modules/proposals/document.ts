import type { ProposalHead } from '../../../contract/proposals.ts';
import { clientOf } from '../../../rules/projects/projects.ts';
import { safeJsonParse } from '../../../rules/values/values.ts';
import { api } from '../../api.ts';
import { act, sanitizeDocument } from '../../kit/index.ts';
import { exportProposalPdf } from '../../shared/proposals/delivery.ts';
import { salutation } from '../../shared/proposals/parts.ts';

/** Replaces whole-word occurrences of a name in the text, leaving tags and styles alone. */
function refreshClientName(html: string, oldName: string, newName: string): string {
  const document = new DOMParser().parseFromString(html, 'text/html');
  const escaped = oldName.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&');
  const wholeName = new RegExp(`(?<![\\p{L}\\p{N}])${escaped}(?![\\p{L}\\p{N}])`, 'gu');
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  for (let node = texts.nextNode(); node; node = texts.nextNode()) {
    if (node.parentElement?.matches('style, script')) continue;
    const text = node.nodeValue!;
    // A salutation contains only the first word of the name. Earlier versions also wrote "Dear The,".
    const isSalutation = [salutation(oldName), `Dear ${oldName.split(/\s+/)[0]},`].includes(text) && !text.includes(oldName);
    node.nodeValue = isSalutation ? salutation(newName) : text.replace(wholeName, () => newName);
  }
  return document.documentElement.outerHTML;
}

/**
 * The stored document, with the current name of the project's client unless it was made for another one (`own_client`). Sanitized,
 * since it may come from an imported project bundle.
 */
export async function readDocument({ id }: ProposalHead, failure: string): Promise<string | undefined> {
  const stored = await act(
    async () => {
      const answer = await api.getProposal(id);
      if (!answer.success || !answer.data?.html) throw new Error(failure);
      return { ...answer.data, html: answer.data.html };
    },
    { failed: () => failure },
  );
  if (!stored.ok) return undefined;
  const { html, project_id, client_name, meta_json } = stored.value;
  const oldName = !safeJsonParse<{ own_client?: true }>(meta_json, {}).own_client && client_name?.trim();
  const read = project_id && oldName ? await act(() => api.getProject(project_id), { failed: () => '' }) : undefined;
  const project = read?.ok ? read.value : undefined;
  const isRenamed = oldName && project && clientOf(project) !== oldName;
  return sanitizeDocument(isRenamed ? refreshClientName(html, oldName, clientOf(project) || 'Client') : html);
}

export async function reprint(proposal: ProposalHead): Promise<void> {
  const html = await readDocument(proposal, 'Could not load proposal');
  if (!html) return;
  await act(() => exportProposalPdf(html, proposal.name || 'estimate'), {
    busy: 'Generating PDF…',
    done: 'PDF saved',
    failed: 'PDF failed',
  });
}
