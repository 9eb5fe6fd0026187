/** What changes when an estimate is pushed to the budget or becomes the contract, in words for the questions before it. */
import type { Contract } from '../../../contract/billing.ts';
import type { BudgetLine } from '../../../contract/cost.ts';
import type { Id, Saved } from '../../../contract/operation.ts';
import { replacedLines } from '../../../rules/cost/budget.ts';
import { type ContractFields, projectBudget } from '../../../rules/reports/wip.ts';
import { roundMoney } from '../../../rules/values/money.ts';
import { num, scopeKey, sumOf } from '../../../rules/values/values.ts';
import { api } from '../../api.ts';
import { act } from '../../kit/index.ts';
import { formatAmount } from './formats.ts';

/** "$70,000.00 → $1,500.00"; one amount if none is replaced. */
const change = (before: number, after: number, format = formatAmount): string =>
  before && before !== after ? `${format(before)} → ${format(after)}` : format(after);

/** The contract value at another price. */
export const contractAt = ({ changeOrders }: Contract, price: number): number => roundMoney(price + changeOrders);

export const contractChange = (contract: Contract, price: number, format = formatAmount): string =>
  change(contract.value, contractAt(contract, price), format);

export const contractStays = ({ value }: Contract): string => `The contract stays at ${formatAmount(value)}`;

const changesAgreed = (contract: Contract, price: number): boolean => contract.isAgreed && contract.value !== contractAt(contract, price);

/** What a question about a new contract price adds: the contract value that is replaced, if there is one. */
export function contractWarning(contract: Contract, price: number): string {
  if (!contract.value || contract.value === contractAt(contract, price)) return '';
  return `\n\n${contract.isAgreed ? '⚠ This replaces the agreed contract' : 'Contract value'}: ${contractChange(contract, price)}`;
}

/** For the question with that warning: Enter answers no to a change of an agreed contract. */
export const answeredByClick = (contract: Contract, price: number) => ({ defaultNo: changesAgreed(contract, price) });

/** The warning for the schedule of values: claims bill it, so at another price they would not bill the agreed contract. */
export const scheduleWarning = (contract: Contract, price: number): string =>
  changesAgreed(contract, price) ? `\n\n⚠ This estimate comes to ${formatAmount(price)}. ${contractStays(contract)}.` : '';

const budgetOf = (line?: Saved<'masterformat_budget'>) => num(line?.original_budget);
const nameOf = ({ scope, description, division_name }: BudgetLine) =>
  [...new Set([scope, description || division_name])].filter(Boolean).join(' · ');

/** The lines that a push writes, those that stay beside them, and the total that results. */
function budgetChange(lines: readonly Saved<'masterformat_budget'>[], budget: readonly BudgetLine[], project: ContractFields = {}) {
  const firstOfScope = replacedLines(budget);
  const replaced = lines.map(line => firstOfScope.get(scopeKey(line.scope)));
  const staying = budget.filter(line => budgetOf(line) !== 0 && !replaced.includes(line));
  const total = sumOf(budget, line => budgetOf(line) + num(line.transfer_adj));
  const written = lines.map((line, index) => `  • ${line.scope}: ${change(budgetOf(replaced[index]), budgetOf(line))}`);
  const kept = staying.map(line => `  • ${nameOf(line)}: ${formatAmount(budgetOf(line))}`);
  return {
    lines: written.join('\n'),
    kept: kept.length > 0 && `Not in the estimate, and kept:\n${kept.join('\n')}`,
    total: change(roundMoney(projectBudget(project, total)), roundMoney(total + sumOf(lines, budgetOf) - sumOf(replaced, budgetOf))),
  };
}

/** What a push would change as things are now. Nothing if they cannot be read, which the user is told. */
export async function previewPush(id: Id, lines: readonly Saved<'masterformat_budget'>[], price: number) {
  const project = await act(() => api.getProject(id));
  const budget = await act(() => api.getBudget(id));
  const contract = await act(() => api.getContract(id));
  if (!project.ok || !budget.ok || !contract.ok) return undefined;
  const stays = contract.value.isAgreed || price <= 0 ? contractStays(contract.value) : undefined;
  return { ...budgetChange(lines, budget.value, project.value), contract: contract.value, stays };
}

export type PushPreview = NonNullable<Awaited<ReturnType<typeof previewPush>>>;
