import { ArrowLeftRight, Undo2 } from 'lucide-react';
import { useMemo, useState } from 'react';
import type { BudgetLine } from '../../../../contract/cost.ts';
import type { Id } from '../../../../contract/operation.ts';
import { availableToTransfer } from '../../../../rules/cost/budget.ts';
import { todayIso } from '../../../../rules/values/dates.ts';
import { num } from '../../../../rules/values/values.ts';
import type { Row } from '../../../../schema/tables.ts';
import { api } from '../../../api.ts';
import {
  ActionButton,
  act,
  type Check,
  type Column,
  choice,
  companyMoney,
  date,
  type Field,
  Fields,
  Modal,
  money,
  option,
  Table,
  text,
  UnsavedHere,
  useForm,
  useKeys,
  useRead,
  useUnsavedPart,
} from '../../../kit/index.ts';
import type { DialogProps } from '../commands.ts';
import { isFilled } from '../fields.tsx';
import { budgetLineLabel } from './rules.ts';

type Transfer = Row<'budget_transfers'>;

const CHECKS: Check<Transfer, unknown>[] = [
  [transfer => transfer.from_line_id && transfer.to_line_id, 'Pick both lines'],
  [transfer => transfer.from_line_id !== transfer.to_line_id, 'Pick two different lines'],
  [transfer => num(transfer.amount) > 0, 'Enter an amount'],
  [transfer => isFilled(transfer.reason), 'Give a reason'],
];

function transferFields(budget: readonly BudgetLine[], from: BudgetLine | undefined): Field<Transfer>[] {
  const withAmount = (line: BudgetLine) => option(line.id, `${budgetLineLabel(line)} — ${companyMoney(availableToTransfer(line))}`);
  const targets = budget.filter(line => line !== from).map(line => option(line.id, budgetLineLabel(line)));
  return [
    choice('from_line_id', 'From line', () => budget.map(withAmount), { placeholder: 'Select…' }),
    choice('to_line_id', 'To line', () => targets, { placeholder: 'Select…', write: id => (id === from?.id ? '' : String(id ?? '')) }),
    money('amount', 'Amount', { hint: from && `${companyMoney(availableToTransfer(from))} available` }),
    date('transfer_date', 'Date'),
    text('reason', 'Reason', { wide: true, placeholder: 'e.g. roofing bid came in over, funded from contingency' }),
  ];
}

interface TransferFormProps extends Pick<DialogProps, 'project' | 'budget'> {
  start: Partial<Transfer>;
  onSaved: (transfer: Transfer) => void;
}

function TransferForm({ project, budget, start, onSaved }: TransferFormProps) {
  const form = useForm<Transfer>(start, {
    checks: CHECKS,
    save: transfer =>
      act(() => api.saveBudgetTransfer({ ...transfer, project_id: project.id }), { done: 'Budget transferred', failed: 'Failed' }),
    saved: onSaved,
  });
  const from = budget.find(line => line.id === form.draft.from_line_id);
  const fields = useMemo(() => transferFields(budget, from), [budget, from]);
  useKeys({ Enter: () => void form.save() });
  return (
    <div>
      <Fields form={form} of={fields} />
      <div className="line">
        <ActionButton tone="main" label="Transfer" icon={<ArrowLeftRight />} disabled={budget.length < 2} run={() => form.save()} />
        {budget.length < 2 && <span className="quiet">Add at least two budget lines to transfer between them.</span>}
      </div>
    </div>
  );
}

interface History {
  labelOf: (line: Id) => string;
  reversed: ReadonlySet<Id | null>;
}

function reverse(transfer: Transfer, { labelOf }: History) {
  const { id, project_id, from_line_id, to_line_id, amount, reason } = transfer;
  const reversal = {
    project_id,
    from_line_id: to_line_id,
    to_line_id: from_line_id,
    amount,
    reason: `Reversal of transfer #${id}: ${reason}`,
    transfer_date: todayIso(),
    reverses_id: id,
  };
  return act(() => api.saveBudgetTransfer(reversal), {
    ask: {
      title: 'Reverse this transfer?',
      message: `Moves ${companyMoney(amount)} back from "${labelOf(to_line_id)}". The original stays in the history.`,
      confirmLabel: 'Reverse',
    },
    done: 'Transfer reversed',
    failed: 'Failed',
  });
}

const COLUMNS: Column<Transfer, History>[] = [
  { key: 'transfer_date', label: 'Date', fit: true },
  {
    label: 'From → To',
    least: '360px',
    show: ({ from_line_id, to_line_id }, { labelOf }) =>
      [labelOf(from_line_id), ` → ${labelOf(to_line_id)}`].map(text => (
        <div key={text} className="cut" title={text}>
          {text}
        </div>
      )),
  },
  { key: 'reason', label: 'Reason', least: '150px' },
  { key: 'created_by', label: 'By' },
  { key: 'amount', label: 'Amount', align: 'right', as: companyMoney },
  {
    align: 'right',
    show: (transfer, history) =>
      !transfer.reverses_id &&
      !history.reversed.has(transfer.id) && (
        <span className="row-actions">
          <ActionButton iconOnly label="Reverse" icon={<Undo2 />} run={() => reverse(transfer, history)} />
        </span>
      ),
  },
];

export function BudgetTransfersDialog({ project, budget, onClose }: DialogProps) {
  const { data: transfers, error } = useRead(api.getBudgetTransfers, project.id);
  // After a transfer a new form starts from the same lines and date.
  const [next, setNext] = useState<{ after?: Id; start: Partial<Transfer> }>({ start: { transfer_date: todayIso() } });
  const unsaved = useUnsavedPart();
  const history = useMemo<History>(
    () => ({
      labelOf: id => budgetLineLabel(budget.find(line => line.id === id) ?? { id }),
      reversed: new Set(transfers?.map(transfer => transfer.reverses_id)),
    }),
    [budget, transfers],
  );
  const close = async () => (await unsaved.mayLeave()) && onClose();
  return (
    <Modal size="lg" title="Budget transfers" onClose={close} footer={<ActionButton label="Close" run={close} />}>
      <div className="stack budget-transfers">
        <p className="quiet">
          Moves budget from one line to another. The project total doesn't change, and each line's original budget is kept — the transfer
          shows in its revised budget.
        </p>
        <UnsavedHere value={unsaved.here}>
          <TransferForm
            key={next.after}
            {...{ project, budget }}
            start={next.start}
            onSaved={({ id, from_line_id, to_line_id, transfer_date }) =>
              setNext({ after: id, start: { from_line_id, to_line_id, transfer_date } })
            }
          />
        </UnsavedHere>
        <h3>History</h3>
        {transfers?.length ? (
          <div className="card">
            <Table
              label="History"
              tall
              sortable={false}
              columns={COLUMNS}
              data={transfers}
              context={history}
              rowClass={transfer => (history.reversed.has(transfer.id) ? 'reversed' : undefined)}
            />
          </div>
        ) : (
          <p className={error ? 'text-red' : 'quiet'}>{error ?? 'No transfers yet.'}</p>
        )}
      </div>
    </Modal>
  );
}
