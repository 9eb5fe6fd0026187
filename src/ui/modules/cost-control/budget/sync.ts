import { isChangeOrderLine } from '../../../../rules/changes/change-orders.ts';
import { calcEstimateTotals } from '../../../../rules/estimating/calculation.ts';
import { acceptedEstimate, treeOf } from '../../../../rules/estimating/tree.ts';
import { dollars, roundCents } from '../../../../rules/values/money.ts';
import { num, sumOf } from '../../../../rules/values/values.ts';
import { api } from '../../../api.ts';
import { act, type Project, type Question, toast } from '../../../kit/index.ts';
import { estimateScopeLines } from './rules.ts';

const amount = (value: number) => dollars(value, 0, 3);

type Sync = ReturnType<typeof estimateScopeLines> & { newContract: number };

interface SyncTexts {
  noEstimates: string;
  noScopes: string;
  ask?: (sync: Sync) => Question;
}

function refuse(text: string): false {
  toast.error(text);
  return false;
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

  // The service keeps approved change orders in the contract value; the messages name what it will store.
  const sov = await act(() => api.getSOV(projectId), { failed });
  if (!sov.ok) return false;
  const newContract = roundCents(scopes.finalTotal + sumOf(sov.value.filter(isChangeOrderLine), line => num(line.scheduled_value)));
  const pushed = await act(() => api.pushEstimateToBudget({ projectId, lines: scopes.lines, contractValue: scopes.finalTotal }), {
    ask: texts.ask?.({ ...scopes, newContract }),
    done: ({ inserted, updated }) => `Synced — ${inserted} new, ${updated} updated · Contract: ${amount(newContract)}`,
    failed: 'Sync failed',
  });
  return pushed.ok;
}

function syncQuestion({ lines, markupRatio, newContract }: Sync, contract: number): Question {
  const paragraphs = [
    `${lines.length} scope line(s) using FINAL BID PRICE (markup ratio ${markupRatio.toFixed(3)}).\nNew contract value: ${amount(newContract)}`,
    'Existing lines for the same scope will be updated. % complete is preserved.',
  ];
  if (contract > 0 && Math.abs(contract - newContract) > 0.01) {
    paragraphs.push(
      `⚠ Current contract amount is ${amount(contract)} — DIFFERENT from estimate (${amount(newContract)}). Syncing will overwrite it with the estimate total. Keep your manual contract amount? Cancel + edit it back manually after sync, or pick "Cancel" to keep the current contract.`,
    );
  }
  return { title: 'Sync budget from estimate?', message: paragraphs.join('\n\n'), confirmLabel: 'Sync' };
}

export const syncBudgetFromEstimate = (project: Project) =>
  pushEstimate(project, {
    noEstimates: 'No estimates for this project',
    noScopes: 'Estimate has no scope totals to sync',
    ask: sync => syncQuestion(sync, num(project.contract_value)),
  });

export const resyncContractFromEstimate = (project: Project) =>
  pushEstimate(project, {
    noEstimates: 'No estimates on this project — create one first',
    noScopes: 'Estimate has no scope totals — add trades to the estimate first',
  });
