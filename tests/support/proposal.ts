/*
 * Builds the state of a proposal from an estimate without opening the builder, and reduces
 * proposal HTML to plain text that a test can compare.
 */
import type { Estimate } from '../../src/contract/estimate-tree.ts';
import type { EstimateTotals } from '../../src/rules/estimating/calculation.ts';
import type { Project, Settings } from '../../src/ui/kit/data/app-context.ts';
import {
  initialChoices,
  lineItemsOf,
  NO_EXTRAS,
  type ProposalChoices,
  type ProposalDraft,
  proposalTotals,
} from '../../src/ui/modules/estimating/proposal/rules.ts';
import { companyOf } from '../../src/ui/shared/proposals/company.ts';

/**
 * Choices stand beside the three named options instead of in an object of their own.
 */
interface DraftOptions extends Partial<ProposalChoices> {
  project?: Partial<Project>;
  settings?: Settings;
  selectedScopes?: string[];
}

/** What the proposal builder holds for an estimate, after these choices in its panel. */
export function proposalDraft(estimate: Estimate, whole: EstimateTotals, options: DraftOptions = {}): ProposalDraft {
  // Whatever is left after these three counts as a choice.
  const { project = {}, settings = {}, selectedScopes = [], ...chosen } = options;
  // Given choices come last, so they override the initial ones of the estimate.
  const choices = { ...initialChoices(estimate), ...chosen };
  // Takes `includeTax` from the merged choices, so an override also reaches the totals and the
  // line items made from them.
  const totals = proposalTotals(estimate, whole, selectedScopes, choices.includeTax);
  return {
    project: project as Project,
    estimate,
    selectedScopes,
    totals,
    lineItems: lineItemsOf(totals),
    company: companyOf(settings),
    choices,
    extras: NO_EXTRAS,
  };
}

/** A document as it reads: table cells end in " | ", and lines to fill in by hand show as "___". */
export const documentText = (html: string): string =>
  html
    .replace(/<head>.*<\/head>/s, '')
    .replace(/<span class="fill"[^>]*>/g, '___')
    .replace(/<\/t[dh]>/g, ' | ')
    .replace(/<\/?(?:div|p|li|br|h\d)\b[^>]*>|&nbsp;/g, ' ')
    .replace(/<[^>]*>/g, '')
    .replace(/&(lt|gt|quot|#39|amp);/g, (_entity, name: string) => ({ lt: '<', gt: '>', quot: '"', '#39': "'" })[name] ?? '&')
    .replace(/\s+/g, ' ');
