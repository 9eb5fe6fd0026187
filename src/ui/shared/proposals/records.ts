import type { Saved } from '../../../contract/operation.ts';
import { api } from '../../api.ts';
import { act, cleanFileName, injectStyle } from '../../kit/index.ts';

/** Without its extension. */
export const proposalFileName = (name: string): string => `Proposal-${cleanFileName(name)}`;

/** The PDF is always Letter. Left to ask for A4, the document would be shrunk onto it, out of line with its running heads. */
export const exportProposalPdf = (html: string, name: string) =>
  api.exportPdf({ html: injectStyle(html, '@page { size: letter; }'), filename: proposalFileName(name) });

/** Stores the row of a proposal that was printed or mailed. Answers whether it was stored; a failure is told. */
export async function recordProposal(row: Saved<'proposals'>): Promise<boolean> {
  return (await act(() => api.saveProposal(row), { failed: () => 'The proposal could not be recorded in the Proposals tab' })).ok;
}
