import { isApprovedCo, signedByType } from '../values/statuses.ts';
import { normalized, num, type Stored, sumOf, textOf } from '../values/values.ts';

export interface ChangeOrderFields {
  id?: Stored;
  co_number?: Stored;
  type?: Stored;
  co_value?: Stored;
  /** Older records. */
  amount?: Stored;
  status?: Stored;
  description?: Stored;
  scope?: Stored;
  division_id?: Stored;
  approved_date?: Stored;
}

/** What a change order does to the contract: its value with the sign that its type gives. */
export const coValue = (changeOrder: ChangeOrderFields | null | undefined): number =>
  changeOrder ? signedByType(changeOrder.type, num(changeOrder.co_value ?? changeOrder.amount)) : 0;

/** The error of a credit whose type would turn it into a charge. */
export function signError(changeOrder: ChangeOrderFields): string | false {
  const typed = num(changeOrder.co_value);
  if (typed < 0 && coValue(changeOrder) > 0) return 'An addition counts as positive — choose the type "Deduction" for a credit';
  // Client selections write this type, which keeps the sign as typed.
  return typed > 0 && normalized(changeOrder.type) === 'deduct' && 'Enter this credit with a minus, or choose the type "Deduction"';
}

export const approvedCoTotal = (changeOrders: readonly ChangeOrderFields[]): number => sumOf(changeOrders.filter(isApprovedCo), coValue);

/** How a change order is named in the schedule of values and the journal: "CO-4" for the numbers "4", "CO-4" and "co 4". */
export function coReference({ co_number, id }: ChangeOrderFields): string {
  const number = textOf(co_number)
    .trim()
    .replace(/^CO(-|[\s#]*(?=\d))/i, '');
  return `CO-${number || id}`;
}

/**
 * Whether approving a change order created this line of the schedule of values. Older rows have no link and are recognised by their
 * text.
 */
export const isChangeOrderLine = (line: { co_id?: Stored; description?: Stored }): boolean =>
  Boolean(line.co_id) || /^CO-.*:/is.test(textOf(line.description));

/**
 * What the approval of a change order adds: its value to the contract, one line to the schedule of values and one memo
 * to the journal. A change order without a value adds nothing.
 */
export function coPostings(changeOrder: ChangeOrderFields, today: string) {
  const value = coValue(changeOrder);
  if (value === 0) return { value, line: null, memo: null };
  const reference = coReference(changeOrder);
  const description = textOf(changeOrder.description);
  const accounts = ['Approved Change Orders (memo)', 'Contract Backlog (memo)'];
  const [debit_account, credit_account] = value > 0 ? accounts : accounts.reverse();
  return {
    value,
    line: {
      co_id: changeOrder.id,
      description: `${reference}: ${description.slice(0, 80)}`,
      scheduled_value: value,
      balance_to_finish: value,
      division_id: changeOrder.division_id || null,
    },
    memo: {
      co_id: changeOrder.id,
      entry_date: String(changeOrder.approved_date || today),
      reference,
      description: `Change Order #${changeOrder.co_number || '—'} approved — ${description}`,
      debit_account,
      credit_account,
      amount: Math.abs(value),
      type: 'other',
      posted_by: 'Auto-CO',
      notes: `Contract change on CO approval. Type: ${changeOrder.type || '—'}, Scope: ${changeOrder.scope || '—'}`,
    },
  };
}
