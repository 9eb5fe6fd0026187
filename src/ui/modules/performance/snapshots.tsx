import { TriangleAlert } from 'lucide-react';
import type { Id } from '../../../contract/operation.ts';
import { calcEVM, type ProjectFinancials } from '../../../rules/cost/earned-value.ts';
import { todayIso } from '../../../rules/values/dates.ts';
import type { Row } from '../../../schema/tables.ts';
import { api } from '../../api.ts';
import { act, readAgainOnly, toast } from '../../kit/index.ts';
import { formatIndex } from '../../shared/cost/formats.ts';

const OVERWRITE = {
  title: 'Snapshot already recorded today',
  message: 'A snapshot for today already exists. Overwrite it with the current EVM values?',
  confirmLabel: 'Overwrite',
};

/** Stores the figures of the whole project, whatever the view; one snapshot a day. */
export async function recordSnapshot(
  project_id: Id,
  financials: ProjectFinancials,
  snapshots: readonly Row<'evm_snapshots'>[],
): Promise<void> {
  const snapshot_date = todayIso();
  const existing = snapshots.find(snapshot => snapshot.snapshot_date === snapshot_date);
  const { bac, pv, ev, ac, cpi, spi } = calcEVM(financials);
  await act(() => api.saveEvmSnapshot({ id: existing?.id, project_id, snapshot_date, bac, pv, ev, ac, cpi, spi }), {
    ask: existing && OVERWRITE,
  });
  // The button stays busy until the list holds the snapshot, or a second click would add another for the day.
  await readAgainOnly(api.getEvmSnapshots);
}

/** Has the service compute and store a snapshot by its own rules. */
export async function autoReconcile(projectId: Id): Promise<void> {
  const reconciled = await act(() => api.wiring.reconcileEVM(projectId), { failed: 'Reconcile failed' });
  if (!reconciled.ok) return;
  const { cpi, spi, budget_lines } = reconciled.value;
  if (budget_lines > 0) toast.success(`EVM snapshot saved — CPI ${formatIndex(cpi)}, SPI ${formatIndex(spi)}`);
  else
    toast('No budget lines in Cost Control yet — BAC and EV are $0. Add the budget first.', {
      icon: <TriangleAlert className="text-yellow" />,
    });
  await readAgainOnly(api.getEvmSnapshots);
}
