import { Printer } from 'lucide-react';
import { useState } from 'react';
import { formatTaxLabel } from '../../../rules/law/tax.ts';
import { ActionButton, appContext, Badge, deliver, Modal } from '../../kit/index.ts';
import type { DialogProps, Financials } from './commands.ts';
import { useCommitments } from './committed/use-commitments.ts';
import { costControlReport, type Section } from './print.ts';

const SHEETS: [id: Section, label: string, note: string][] = [
  ['budget', 'MasterFormat Budget', 'Budget lines, COs & actual cost per scope'],
  ['progress', '% Complete Details', 'Progress breakdown by trade with completion bars'],
  ['forecast', 'Forecast & EAC', 'EVM metrics & EAC per scope'],
  ['committed', 'Committed Costs', 'Subcontracts, POs & committed entries'],
];

interface PrintDialogProps extends DialogProps {
  financials: Financials;
  /** Ticked on opening. */
  sheet?: Section;
}

export function CostControlPrintDialog({ project, budget, financials, sheet, onClose }: PrintDialogProps) {
  const [ticked, setTicked] = useState(sheet ? [sheet] : []);
  const [isFull, setIsFull] = useState(false);
  const sheets = isFull ? SHEETS.map(([id]) => id) : ticked;
  const { commitments, loading, error } = useCommitments(project.id, financials);
  // Without the orders and subcontracts, the sheet would show their budget as uncommitted.
  const lacksCommitments = sheets.includes('committed') && (loading || error !== undefined);
  const mayPrint = sheets.length > 0 && !lacksCommitments;
  const print = () => {
    const { costEntries: entries, changeOrders } = financials;
    const records = { project, settings: appContext().settings, budget, entries, changeOrders, commitments, financials };
    onClose();
    return deliver(
      costControlReport({ ...records, taxLabel: formatTaxLabel(project.province), sections: ['summary', ...sheets] }),
      'preview',
    );
  };
  const buttons = (
    <>
      <ActionButton label="Cancel" run={onClose} />
      <ActionButton tone="main" icon={<Printer />} label="Print" disabled={!mayPrint} run={print} />
    </>
  );
  return (
    <Modal size="sm" title="Print Cost Control" onClose={onClose} onConfirm={mayPrint ? print : undefined} footer={buttons}>
      <fieldset className="choices">
        <legend>Check which sheets to include. Project summary is always printed at the top.</legend>
        {SHEETS.map(([id, label, note]) => (
          <label key={id} className="choice">
            <input
              type="checkbox"
              checked={sheets.includes(id)}
              disabled={isFull}
              onChange={event => setTicked(event.target.checked ? [...ticked, id] : ticked.filter(other => other !== id))}
            />
            <span>
              {label}
              <small>{note}</small>
            </span>
          </label>
        ))}
        <label className="choice">
          <input type="checkbox" checked={isFull} onChange={event => setIsFull(event.target.checked)} />
          <b>Full Report</b>
          <Badge tone="blue">All sheets</Badge>
        </label>
      </fieldset>
      {lacksCommitments && error && <p className="text-red">{error}</p>}
    </Modal>
  );
}
