import { formatLedgerCad } from '../../../rules/values/money.ts';
import { ActionButton, Figures, figure, ReadFailure, recordScreen } from '../../kit/index.ts';
import { type ModuleId, openModule } from '../../shell/index.ts';
import { AssetRegister } from './assets/asset-register.tsx';
import { DrawsTab } from './draws-tab.tsx';
import { OverviewTab } from './overview-tab.tsx';
import { PrintButton } from './print-button.tsx';
import { cashGapText } from './rules.ts';
import { SourcesTab } from './sources-tab.tsx';
import { useFinance } from './use-finance.ts';
import './financing.css';

function FinanceFigures() {
  const { finance, error } = useFinance();
  const summary = finance?.summary;
  const money = (amount: number | undefined) => (amount === undefined ? '—' : formatLedgerCad(amount));
  return (
    <div className="financing stack">
      <ReadFailure error={error} text="Failed to load finance data" />
      <Figures
        of={[
          figure('Total Facility', money(summary?.totalFacility), { sub: 'All financing sources combined' }),
          figure('Total Drawn', money(summary?.totalDrawn), { sub: 'Approved + funded draws only' }),
          figure('Available Credit', money(summary?.totalAvailable), { sub: 'Facility − Drawn' }),
          figure(
            'Cash Gap',
            money(summary && Math.abs(summary.cashGap)),
            summary && { sub: cashGapText(summary), tone: summary.cashGap > 0 ? 'red' : 'green' },
          ),
        ]}
      />
    </div>
  );
}

const RELATED_MODULES: [label: string, id: ModuleId][] = [
  ['Change Orders', 'changes'],
  ['Holdback', 'holdback'],
  ['General Ledger & Bank Rec', 'accounting'],
  ['Tax / HST', 'tax'],
];

const AlsoSee = () => (
  <div className="financing-links" data-no-print>
    <span className="quiet">Also see:</span>
    {RELATED_MODULES.map(([label, id]) => (
      <ActionButton key={id} tone="quiet" label={label} run={() => openModule(id)} />
    ))}
  </div>
);

export default recordScreen({
  title: 'Finance & Accounting',
  line: 'Financing · Draws · Change Orders · Ledger · Tax · Bank Reconciliation',
  Buttons: PrintButton,
  Above: FinanceFigures,
  BesideTabs: AlsoSee,
  tabs: [{ title: 'Overview', Component: OverviewTab }, SourcesTab, DrawsTab, AssetRegister],
});
