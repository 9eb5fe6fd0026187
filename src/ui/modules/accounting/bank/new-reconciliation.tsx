import { Lock } from 'lucide-react';
import { useMemo, useState } from 'react';
import type { Id } from '../../../../contract/operation.ts';
import {
  type BankLine,
  clearedItems,
  computeReconciliation,
  type StatementEntry,
  statementPeriod,
} from '../../../../rules/accounting/bank-reconciliation.ts';
import { todayIso } from '../../../../rules/values/dates.ts';
import { formatLedgerCad } from '../../../../rules/values/money.ts';
import type { Row } from '../../../../schema/tables.ts';
import { api } from '../../../api.ts';
import {
  ActionButton,
  act,
  Badge,
  Figures,
  FormField,
  figure,
  Input,
  NumberInput,
  refuseIncompleteDate,
  useBusy,
  useMayWrite,
  useNewDay,
  useUnsaved,
} from '../../../kit/index.ts';
import { Candidates } from './candidates.tsx';

type Reconciliation = Row<'bank_reconciliations'>;
type Entry = StatementEntry & { date: string };

interface NewReconciliationProps {
  project: Id;
  lines: readonly BankLine[];
  completed: readonly Reconciliation[];
  draft?: Reconciliation;
  lockedThrough: string;
  /** False while a list of the books could not be read: lines may be missing. */
  complete: boolean;
}

const entryOf = (draft?: Reconciliation): Entry => ({
  date: draft?.statement_date ?? todayIso(),
  ending: draft?.statement_balance ?? null,
  opening: draft?.opening_balance ?? 0,
  ticked: new Set(draft ? clearedItems(draft).map(item => item.key) : []),
});

export function NewReconciliation({ project, lines, completed, draft, lockedThrough, complete }: NewReconciliationProps) {
  const mayWrite = useMayWrite();
  const [entry, setEntry] = useState(() => entryOf(draft));
  const [savedEntry, setSavedEntry] = useState(entry);
  useUnsaved(mayWrite && entry !== savedEntry);
  const startAnew = (next: Entry) => {
    setEntry(next);
    setSavedEntry(next);
  };
  useNewDay((today, before) => !draft && entry.date === before && startAnew({ ...entry, date: today }));
  const change = (changes: Partial<Entry>) => setEntry(current => ({ ...current, ...changes }));

  const period = useMemo(() => statementPeriod(lines, completed, entry.date), [lines, completed, entry.date]);
  const { previous, candidates, bookBalance, dateError } = period;
  const result = computeReconciliation(period, entry);

  const [saveReconciliation, saving] = useBusy(async (status: 'draft' | 'completed') => {
    if (refuseIncompleteDate()) return;
    const reconciliation = {
      project_id: project,
      statement_date: entry.date,
      statement_balance: entry.ending ?? undefined,
      opening_balance: result.opening,
      book_balance: bookBalance,
      cleared_items: result.cleared,
      status,
    };
    const done = status === 'draft' ? 'Draft saved' : `Reconciled through ${entry.date}`;
    if (!(await act(() => api.saveBankRec(reconciliation), { done, failed: 'Failed' })).ok) return;
    if (status === 'draft') return setSavedEntry(entry);
    startAnew({ ...entry, ending: null, ticked: new Set<string>() });
  });
  const cannotSave = saving || !complete || entry.ending === null || dateError !== undefined;

  return (
    <section className="card padded stack" aria-label="New reconciliation">
      <header className="line">
        <h3 className="grow">New reconciliation</h3>
        {lockedThrough && (
          <Badge tone="yellow">
            <Lock aria-hidden="true" /> Books closed through {lockedThrough}
          </Badge>
        )}
      </header>
      <div className="fields">
        <FormField label="Statement date" error={dateError}>
          <Input type="date" value={entry.date} onChange={event => change({ date: event.target.value })} />
        </FormField>
        <FormField label="Statement ending balance">
          <NumberInput live prefix="$" placeholder="0.00" value={entry.ending} onChange={ending => change({ ending })} />
        </FormField>
        <div title={previous ? `Ending balance of the ${previous.statement_date} statement` : 'Bank balance before the first item below'}>
          <FormField label="Opening balance">
            <NumberInput
              live
              prefix="$"
              disabled={Boolean(previous)}
              value={previous ? result.opening : entry.opening}
              onChange={opening => change({ opening })}
            />
          </FormField>
        </div>
      </div>
      <Figures
        of={[
          figure('Opening', formatLedgerCad(result.opening)),
          figure('Cleared items', formatLedgerCad(result.clearedTotal)),
          figure('Cleared balance', formatLedgerCad(result.clearedBalance)),
          figure('Statement', formatLedgerCad(entry.ending)),
          figure(result.balanced ? 'Balanced' : 'Difference', formatLedgerCad(result.difference), {
            tone: result.balanced ? 'green' : 'red',
          }),
        ]}
      />
      <p className="quiet">
        Book balance at {entry.date || '—'}: {formatLedgerCad(bookBalance)} · not yet cleared: deposits{' '}
        {formatLedgerCad(result.openDeposits)}, payments {formatLedgerCad(result.openPayments)}
      </p>
      {candidates.length > 0 && (
        <div className="card candidates">
          <Candidates
            lines={candidates}
            ticked={entry.ticked}
            allTicked={result.cleared.length === candidates.length}
            onChange={ticked => change({ ticked })}
          />
        </div>
      )}
      {candidates.length === 0 && complete && (
        <p className="empty">
          No uncleared bank items up to this date. Payments received, payments made, holdback releases and journal entries to "Bank" show
          here.
        </p>
      )}
      {mayWrite && (
        <footer className="line">
          <ActionButton label="Save draft" disabled={cannotSave} run={() => saveReconciliation('draft')} />
          <ActionButton
            tone="main"
            label="Complete reconciliation"
            hint={result.balanced ? undefined : 'Tick the items on the statement until the difference is $0.00'}
            disabled={cannotSave || !result.balanced}
            run={() => saveReconciliation('completed')}
          />
        </footer>
      )}
    </section>
  );
}
