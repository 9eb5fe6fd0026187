import { Calculator, FileText, StickyNote, Table2 } from 'lucide-react';
import { useState } from 'react';
import type { Estimate, Trade } from '../../../rules/estimating/tree.ts';
import { toggled } from '../../../rules/values/values.ts';
import { api } from '../../api.ts';
import { ActionButton, act, appContext, cleanFileName, logoOf, Modal, showDialog, workbookBytes } from '../../kit/index.ts';
import { ScopeDot } from './controls.tsx';
import { estimateDocument } from './print/estimate.ts';
import { estimateWorkbook } from './print/workbook.ts';
import type { Editor } from './store.ts';

const EXPORT_SECTIONS = {
  'Cover & Project Info': <FileText />,
  'Estimate Table': <Table2 />,
  'Financial Summary': <Calculator />,
  'Bid Notes': <StickyNote />,
};

interface ExportOptionsProps {
  title: string;
  confirmLabel: string;
  trades: Trade[];
  /** With the keys of the ticked scopes, or none when the dialog was closed. */
  onClose: (selectedScopeIds?: string[]) => void;
}

function ExportOptionsDialog({ title, confirmLabel, trades, onClose }: ExportOptionsProps) {
  const allKeys = trades.map(trade => trade.client_id);
  const [ticked, setTicked] = useState(allKeys);
  const toggle = (key: string) => setTicked(toggled(ticked, key));
  const confirm = () => ticked.length > 0 && onClose(ticked);
  return (
    <Modal
      title={title}
      onClose={() => onClose()}
      onConfirm={confirm}
      footer={
        <>
          <ActionButton label="Cancel" run={() => onClose()} />
          <ActionButton label={confirmLabel} tone="main" disabled={ticked.length === 0} run={confirm} />
        </>
      }
    >
      <div className="estimating-overlay stack">
        <h3>Always Included</h3>
        <ul className="export-sections">
          {Object.entries(EXPORT_SECTIONS).map(([label, icon]) => (
            <li key={label}>
              {icon}
              {label}
            </li>
          ))}
        </ul>
        {trades.length === 0 ? (
          <p className="quiet">No scopes in this estimate yet.</p>
        ) : (
          <>
            <div className="line">
              <h3>Select Scopes</h3>
              <button type="button" className="link" onClick={() => setTicked(allKeys)}>
                All
              </button>
              <button type="button" className="link" onClick={() => setTicked([])}>
                None
              </button>
            </div>
            <div className="export-scopes">
              {trades.map(trade => (
                <label key={trade.client_id}>
                  <input type="checkbox" checked={ticked.includes(trade.client_id)} onChange={() => toggle(trade.client_id)} />
                  <ScopeDot trade={trade} />
                  {trade.name}
                </label>
              ))}
            </div>
          </>
        )}
        {ticked.length > 0 && ticked.length < trades.length && (
          <p className="text-yellow">Summary totals will reflect selected scopes only.</p>
        )}
      </div>
    </Modal>
  );
}

function chooseScopes(editor: Editor, title: string, confirmLabel: string): Promise<string[] | undefined> {
  const trades = editor.getState().totals.tradeTotals.map(scope => scope.trade);
  return showDialog<string[]>(close => <ExportOptionsDialog title={title} confirmLabel={confirmLabel} trades={trades} onClose={close} />);
}

export const exportFileName = (estimate: Estimate): string => cleanFileName(estimate.name || 'estimate');

export async function exportEstimatePdf(editor: Editor): Promise<void> {
  const selectedScopeIds = await chooseScopes(editor, 'Print / PDF', 'Generate PDF');
  if (!selectedScopeIds) return;
  const { tree, totals } = editor.getState();
  const { settings } = appContext();
  const company = { name: settings['company_name'] ?? '', logo: logoOf(settings) };
  // Without the internal notes, since the report may reach the client.
  const html = estimateDocument(tree.estimate, totals, company, { showNotes: false, selectedScopeIds });
  await act(() => api.exportPdf({ html, filename: exportFileName(tree.estimate) }), {
    busy: 'Generating PDF…',
    done: 'PDF saved',
    failed: 'PDF export failed',
  });
}

export async function exportEstimateExcel(editor: Editor): Promise<void> {
  const scopes = await chooseScopes(editor, 'Export Excel', 'Export Excel');
  if (!scopes) return;
  const { tree, totals } = editor.getState();
  await act(
    async () =>
      api.saveExcel({
        buffer: await workbookBytes(estimateWorkbook(tree.estimate, totals, scopes)),
        filename: exportFileName(tree.estimate),
      }),
    { busy: 'Building Excel…', done: 'Excel saved', failed: 'Excel export failed' },
  );
}
