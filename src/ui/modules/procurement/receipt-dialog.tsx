import { useState } from 'react';
import { api } from '../../api.ts';
import { act, companyMoney, Details, type Field, Fields, FormDialog, money, useForm } from '../../kit/index.ts';
import { type PurchaseOrder, remainingValue } from './rules.ts';

interface Receipt {
  id: number;
  amount: number | null;
}

const FIELDS: Field<Receipt, PurchaseOrder>[] = [
  money('amount', 'Value received ($, before tax)', {
    required: true,
    placeholder: '0.00',
    check: ({ amount }) => !(Number(amount) > 0) && 'Enter the value received',
    hint: (_receipt, order) => `PO ${companyMoney(order.amount)} · received so far ${companyMoney(order.received_amount)}`,
  }),
];

/** The focus would return to the button, and another Enter would record the rest as received, which cannot be taken back. */
function focusRowOf(button: Element | null): void {
  const row = button?.closest('tr');
  row?.setAttribute('tabindex', '-1');
  row?.focus({ preventScroll: true });
}

export function ReceiptDialog({ order, onClose }: { order: PurchaseOrder; onClose: () => void }) {
  const [button] = useState(() => document.activeElement);
  const form = useForm<Receipt, PurchaseOrder>(
    { amount: remainingValue(order) || null },
    {
      fields: FIELDS,
      context: order,
      closed: onClose,
      async save({ amount }) {
        const received = await act(() => api.wiring.receivePO(order.id, { amount }), {
          done: receipt => `Recorded ${companyMoney(receipt.amount)} received on ${order.po_number}`,
          failed: 'Receipt failed',
        });
        if (!received.ok) return received;
        focusRowOf(button);
        return { ok: true, value: { id: received.value.goods_receipt_id } };
      },
    },
  );
  return (
    <FormDialog form={form} size="sm" title={`Receive Goods — ${order.po_number}`} saveLabel="Record Receipt">
      <div className="stack">
        <Details of={{ Description: order.description || order.po_number }} />
        <Fields form={form} of={FIELDS} />
      </div>
    </FormDialog>
  );
}
