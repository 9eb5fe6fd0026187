import type { Saved } from '../../../contract/operation.ts';
import { api } from '../../api.ts';
import { act, cleanFileName, injectStyle } from '../../kit/index.ts';

/** Without its extension. */
export const proposalFileName = (name: string): string => `Proposal-${cleanFileName(name)}`;

/** The PDF is always Letter. An A4 document would be scaled to fit and no longer line up with its running headers. */
export const onLetterPaper = (html: string): string => injectStyle(html, '@page { size: letter; }');

export const exportProposalPdf = (html: string, name: string) =>
  api.exportPdf({ html: onLetterPaper(html), filename: proposalFileName(name) });

/** Records a proposal that was printed or mailed. Returns whether it was stored, and reports a failure to the user. */
export async function recordProposal(row: Saved<'proposals'>): Promise<boolean> {
  return (await act(() => api.saveProposal(row), { failed: () => 'The proposal could not be recorded in the Proposals tab' })).ok;
}
