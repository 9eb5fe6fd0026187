import { Printer } from 'lucide-react';
import { useState } from 'react';
import { toggled } from '../../../rules/values/values.ts';
import { ActionButton, deliver, Modal, toast, useAppContext } from '../../kit/index.ts';
import { DEFAULT_PAGE_SETUP, PaperOptions } from '../../shared/accounting/paper-options.tsx';
import { financeReport, REPORT_SECTIONS } from './print.ts';
import { useFinance } from './use-finance.ts';

const ALL_SECTIONS = REPORT_SECTIONS.map(({ label }) => label);
const USUAL_SECTIONS = REPORT_SECTIONS.filter(({ optional }) => !optional).map(({ label }) => label);

/** The choices made in the dialog are kept until the screen is closed. */
export function PrintButton() {
  const { project, settings } = useAppContext();
  const { finance, error } = useFinance();
  const [open, setOpen] = useState(false);
  const [ticked, setTicked] = useState(USUAL_SECTIONS);
  const [setup, setSetup] = useState(DEFAULT_PAGE_SETUP);

  const printFinanceReport = () => {
    if (!finance || !project) return;
    const report = financeReport(ticked, finance, { project, settings, ...setup });
    if (!report) return void toast.error('Select at least one section to print.');
    setOpen(false);
    void deliver(report, 'preview');
  };
  const toggle = (label: string) => setTicked(toggled(ticked, label));

  return (
    <>
      <ActionButton label="Print" icon={<Printer />} disabled={!finance || error !== undefined} run={() => setOpen(true)} />
      <Modal
        isOpen={open}
        title="Print — Finance & Accounting"
        confirmLabel="Print"
        onClose={() => setOpen(false)}
        onConfirm={printFinanceReport}
      >
        <div className="financing stack">
          <h3>Sections to include</h3>
          <div className="sections">
            {ALL_SECTIONS.map(label => (
              <label key={label} className="line">
                <input type="checkbox" checked={ticked.includes(label)} onChange={() => toggle(label)} />
                {label}
              </label>
            ))}
          </div>
          <div className="line">
            <button type="button" className="link" onClick={() => setTicked(ALL_SECTIONS)}>
              Select All
            </button>
            <button type="button" className="link" onClick={() => setTicked([])}>
              None
            </button>
          </div>
          <PaperOptions value={setup} onChange={setSetup} />
        </div>
      </Modal>
    </>
  );
}
