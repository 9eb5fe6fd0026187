import { proposalContext } from './context.ts';
import { renderGcProposal } from './gc-form.ts';
import type { ProposalInput } from './input.ts';
import { renderSubcontractProposal } from './subcontract-form.ts';
import { renderTenderBidForm } from './tender-form.ts';

const FORMS = { gc: renderGcProposal, sub: renderSubcontractProposal, tender: renderTenderBidForm };

/** Renders a client proposal from an estimate or a bare bid amount. A pure function. */
export function generateProposal(input: ProposalInput, now = new Date()) {
  const context = proposalContext(input, now);
  return {
    html: FORMS[context.options.proposalType](context),
    summary: {
      total: context.total,
      lineCount: input.lineItems?.length ?? 0,
      scopeCount: context.scopeBreakdown.length,
      assumptionCount: context.assumptions.length,
      exclusionCount: context.exclusions.length,
      inclusionCount: context.inclusions.length,
    },
  };
}
