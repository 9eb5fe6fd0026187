import { act, appContext, type Project } from '../../../kit/index.ts';
import { companyOf } from '../../../shared/proposals/company.ts';
import { generateProposal } from '../../../shared/proposals/generate.ts';
import { exportProposalPdf } from '../../../shared/proposals/records.ts';
import { approvalGate } from '../pushes.tsx';
import type { Editor } from '../store.ts';
import { lineItemsOf, pricedEstimate } from './rules.ts';

/** The whole estimate as a PDF in one step, with the generator's defaults. Nothing is recorded in the Proposals register. */
export async function generateQuickProposal(editor: Editor, project: Project): Promise<void> {
  if (!(await approvalGate(editor, 'Generating a proposal'))) return;
  const { tree, totals } = editor.getState();
  const { settings } = appContext();
  const { name, address, phone, email, currency } = companyOf(settings);
  const { html, summary } = generateProposal({
    project,
    estimate: pricedEstimate(tree.estimate, totals),
    // Without their assemblies, the lines are listed one by one.
    lineItems: lineItemsOf(totals).map(({ trade, description, total, is_allowance }) => ({ trade, description, total, is_allowance })),
    company: { name: name || 'Your Construction Company', address, phone, email, currency },
    defaultProvince: settings['default_province'],
  });
  await act(() => exportProposalPdf(html, tree.estimate.name || 'estimate'), {
    busy: 'Building proposal…',
    done: `Proposal created (${summary.lineCount} line items, ${summary.scopeCount} scopes)`,
    failed: 'Proposal export failed',
  });
}
