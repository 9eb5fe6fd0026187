import { calcEstimateTotals } from '../../../../rules/estimating/calculation.ts';
import { acceptedEstimate, treeOf } from '../../../../rules/estimating/tree.ts';
import { dollars } from '../../../../rules/values/money.ts';
import { api } from '../../../api.ts';
import { act, type Project, type Question, toast } from '../../../kit/index.ts';
import { contractAt, contractChange, contractStays, type PushPreview, previewPush } from '../../../shared/cost/estimate-push.ts';
import { estimateScopeLines } from './rules.ts';

const amount = (value: unknown) => dollars(value, 0, 3);

interface SyncTexts {
  noEstimates: string;
  noScopes: string;
}

function refuse(text: string): false {
  toast.error(text);
  return false;
}

function syncQuestion({ lines, finalTotal, markupRatio }: ReturnType<typeof estimateScopeLines>, push: PushPreview): Question {
  const { contract, stays } = push;
  const [current, next] = [contract.value, contractAt(contract, finalTotal)];
  const paragraphs = [
    `${lines.length} scope line(s) using FINAL BID PRICE (markup ratio ${markupRatio.toFixed(3)}).\n${stays ?? `New contract value: ${amount(next)}`}`,
    !stays &&
      current > 0 &&
      Math.abs(current - next) > 0.01 &&
      `⚠ Current contract amount is ${amount(current)} — DIFFERENT from estimate (${amount(next)}). Syncing will overwrite it with the estimate total. Keep your manual contract amount? Cancel + edit it back manually after sync, or pick "Cancel" to keep the current contract.`,
    `Budget: ${push.total}, before change orders\nWith the price as the budget, reports show no profit. "Push Budget" in the estimate takes the cost instead.`,
    push.lines,
    push.kept,
    'Existing lines for the same scope will be updated. % complete is preserved.',
  ];
  return { title: 'Sync budget from estimate?', message: paragraphs.filter(Boolean).join('\n\n'), confirmLabel: 'Sync' };
}

async function pushEstimate({ id: projectId }: Project, texts: SyncTexts): Promise<boolean> {
  const failed = (error: string) => `Sync failed: ${error || 'unknown'}`;
  const estimates = await act(() => api.listEstimates(projectId), { failed });
  if (!estimates.ok) return false;
  const chosen = acceptedEstimate(estimates.value);
  if (!chosen) return refuse(texts.noEstimates);
  const estimate = await act(() => api.getEstimate(chosen.id), { failed });
  if (!estimate.ok) return false;
  if (!estimate.value) return refuse('Could not load estimate');
  const scopes = estimateScopeLines(calcEstimateTotals(treeOf(estimate.value)));
  if (scopes.lines.length === 0) return refuse(texts.noScopes);

  const push = await previewPush(projectId, scopes.lines, scopes.finalTotal);
  if (!push) return false;
  const contract = push.stays ?? `Contract: ${contractChange(push.contract, scopes.finalTotal, amount)}`;
  const pushed = await act(() => api.pushEstimateToBudget({ projectId, lines: scopes.lines, contractValue: scopes.finalTotal }), {
    ask: syncQuestion(scopes, push),
    done: ({ inserted, updated }) => `Synced — ${inserted} new, ${updated} updated · ${contract}`,
    failed: 'Sync failed',
  });
  return pushed.ok;
}

export const syncBudgetFromEstimate = (project: Project) =>
  pushEstimate(project, {
    noEstimates: 'No estimates for this project',
    noScopes: 'Estimate has no scope totals to sync',
  });

/** For users who want to update the contract. If it is agreed and cannot change, the budget alone must not change either. */
export async function resyncContractFromEstimate(project: Project): Promise<boolean> {
  const contract = await act(() => api.getContract(project.id));
  if (!contract.ok) return false;
  if (contract.value.isAgreed)
    return refuse(`${contractStays(contract.value)}: it is awarded, signed or billed. Use a change order to change it.`);
  return pushEstimate(project, {
    noEstimates: 'No estimates on this project — create one first',
    noScopes: 'Estimate has no scope totals — add trades to the estimate first',
  });
}
