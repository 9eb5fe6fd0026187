import { ArrowDownLeft, ArrowLeftRight, ArrowUpRight } from 'lucide-react';
import { UnsavedHere, useStored, useUnsavedPart } from '../../kit/index.ts';
import { useModuleRequest } from '../../shell/index.ts';
import { AccountsPayable } from './payables/index.tsx';
import './receivable-payable.css';
import { AccountsReceivable } from './receivables/index.tsx';

export const ReceivableEntry = AccountsReceivable;
export const PayableEntry = AccountsPayable;

const SIDES = [
  {
    mode: 'receivable',
    label: 'Receivable',
    hint: 'Accounts Receivable — progress claims & invoices to your owner/GC',
    icon: <ArrowDownLeft />,
    tone: 'tone-blue',
  },
  {
    mode: 'payable',
    label: 'Payable',
    hint: 'Accounts Payable — invoices from your vendors & subcontractors',
    icon: <ArrowUpRight />,
    tone: 'tone-yellow',
  },
];

export default function ReceivablePayable() {
  const [stored, setMode] = useStored('hbk:receivable-payable-mode', 'receivable');
  const current = stored || 'receivable';
  const unsaved = useUnsavedPart();
  const show = async (mode: string) => {
    if (mode !== current && (await unsaved.mayLeave())) setMode(mode);
  };
  useModuleRequest(({ tab }) => tab && show(tab));
  return (
    <div className="receivable-payable">
      <header data-no-print>
        <ArrowLeftRight aria-hidden="true" />
        <strong>Receivable & Payable</strong>
        <span className="quiet">
          {current === 'receivable' ? 'Money coming in — claims to owner' : 'Money going out — vendor / sub invoices'}
        </span>
        {SIDES.map(({ mode, label, hint, icon, tone }) => (
          <button
            key={mode}
            type="button"
            className={`button ${mode === current ? tone : ''}`}
            title={hint}
            aria-pressed={mode === current}
            onClick={() => show(mode)}
          >
            {icon}
            {label}
          </button>
        ))}
      </header>
      <div className="side">
        <UnsavedHere value={unsaved.here}>{current === 'receivable' ? <AccountsReceivable /> : <AccountsPayable />}</UnsavedHere>
      </div>
    </div>
  );
}
