import { Printer, Undo2 } from 'lucide-react';
import { useMemo } from 'react';
import {
  bankLedgerLines,
  clearedItems,
  completedReconciliations,
  reconciledItemChanges,
} from '../../../../rules/accounting/bank-reconciliation.ts';
import { formatLedgerCad } from '../../../../rules/values/money.ts';
import { plural } from '../../../../rules/values/text.ts';
import type { Row } from '../../../../schema/tables.ts';
import { api } from '../../../api.ts';
import {
  ActionButton,
  act,
  appContext,
  Banner,
  Card,
  type Column,
  deliver,
  ReadFailure,
  Skeleton,
  Table,
  useAppContext,
  useRead,
} from '../../../kit/index.ts';
import { bankReconciliationDocument, reconciledBy } from '../print.ts';
import { useLedger } from '../use-ledger.ts';
import { NewReconciliation } from './new-reconciliation.tsx';

type Reconciliation = Row<'bank_reconciliations'>;

const MOST_CHANGES_NAMED = 3;

function ChangedItems({ changes }: { changes: ReturnType<typeof reconciledItemChanges> }) {
  if (changes.length === 0) return null;
  const named = changes
    .slice(0, MOST_CHANGES_NAMED)
    .map(
      ({ description, rec_date, was, now }) =>
        `${description} (${rec_date}: was ${formatLedgerCad(was)}, now ${now === undefined ? 'deleted' : formatLedgerCad(now)})`,
    );
  return (
    <Banner tone="yellow" role="alert">
      <span>
        <strong>{plural(changes.length, 'reconciled item has', 'reconciled items have')} changed in the books since reconciling.</strong>{' '}
        {named.join('; ')}
        {changes.length > MOST_CHANGES_NAMED && '…'} Undo the latest reconciliation and redo it, or correct the entry.
      </span>
    </Banner>
  );
}

function printBankReconciliation(reconciliation: Reconciliation) {
  const { project, settings } = appContext();
  return deliver(bankReconciliationDocument(reconciliation, { project, settings }), 'preview');
}

const undoReconciliation = (reconciliation: Reconciliation) =>
  act(() => api.deleteBankRec({ project_id: reconciliation.project_id, id: reconciliation.id }), {
    ask: {
      title: 'Undo reconciliation?',
      message: `The ${reconciliation.statement_date} reconciliation is removed and its ${clearedItems(reconciliation).length} items go back to uncleared.`,
      confirmLabel: 'Undo',
      danger: true,
    },
    done: 'Reconciliation undone',
  });

/** The table's context is the last reconciliation, the only one that can be undone. */
const COMPLETED_COLUMNS: Column<Reconciliation, Reconciliation | undefined>[] = [
  { key: 'statement_date', label: 'Statement date' },
  { key: 'opening_balance', label: 'Opening', align: 'right', as: formatLedgerCad },
  { key: 'statement_balance', label: 'Statement balance', align: 'right', as: formatLedgerCad },
  { label: 'Items', align: 'right', value: reconciliation => clearedItems(reconciliation).length },
  { label: 'Reconciled by', value: reconciledBy },
  {
    align: 'right',
    show: (reconciliation, undoable) => (
      <span className="row-actions">
        {reconciliation === undoable && (
          <ActionButton
            iconOnly
            tone="danger"
            label="Undo this reconciliation"
            icon={<Undo2 />}
            run={() => undoReconciliation(reconciliation)}
          />
        )}
        <ActionButton iconOnly label="Print" icon={<Printer />} run={() => printBankReconciliation(reconciliation)} />
      </span>
    ),
  },
];

export function BankReconciliationTab() {
  const { project, mayWrite } = useAppContext();
  const { lines: ledger, loading, complete, lockedThrough } = useLedger();
  const { data: stored, error } = useRead(api.getBankRecs, project?.id);
  const lines = useMemo(() => bankLedgerLines(ledger), [ledger]);
  const completed = useMemo(() => completedReconciliations(stored ?? []), [stored]);
  const newestFirst = useMemo(() => completed.toReversed(), [completed]);
  // After a failed read, missing lines must not be reported as deleted.
  const changes = useMemo(() => (complete ? reconciledItemChanges(lines, completed) : []), [complete, lines, completed]);

  const failure = <ReadFailure error={error} text="Could not load the reconciliations" />;
  if (!project || !stored || loading) return error ? failure : <Skeleton />;
  const draft = stored.find(({ status }) => status === 'draft');
  return (
    <div className="accounting stack">
      {failure}
      <ChangedItems changes={changes} />
      <NewReconciliation key={project.id} project={project.id} {...{ lines, completed, draft, lockedThrough, complete }} />
      <Card title="Completed reconciliations">
        {completed.length === 0 ? (
          <p className="quiet">None yet.</p>
        ) : (
          <Table
            label="Completed reconciliations"
            columns={COMPLETED_COLUMNS}
            data={newestFirst}
            context={mayWrite ? newestFirst[0] : undefined}
            sortable={false}
          />
        )}
      </Card>
    </div>
  );
}
