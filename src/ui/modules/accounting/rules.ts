import { type LedgerLine, ledgerIncomeSummary, TAX_BACK, TAX_PAYABLE, trialBalance } from '../../../rules/accounting/ledger.ts';
import { roundCents } from '../../../rules/values/money.ts';

/** Profit and loss, and the sales tax position. The ledger keeps every province's tax in the same two accounts. */
export function financialSummary(lines: readonly LedgerLine[]) {
  const income = ledgerIncomeSummary(lines);
  const balances = trialBalance(lines);
  const balanceOf = (name: string) => balances.find(({ account }) => account === name)?.balance ?? 0;
  const [taxCollected, taxPaid] = [-balanceOf(TAX_PAYABLE), balanceOf(TAX_BACK)];
  return {
    ...income,
    profit: roundCents(income.profit),
    margin: income.revenue > 0 ? (income.profit / income.revenue) * 100 : 0,
    taxCollected,
    taxPaid,
    netTax: roundCents(taxCollected - taxPaid),
  };
}
