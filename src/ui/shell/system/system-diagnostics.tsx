import { AppWindow, Database, RefreshCw, ScrollText } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import type { Diagnostics } from '../../../contract/windows.ts';
import { DISPLAY_NAME, productIdentity } from '../../../data/product.ts';
import { formatQuantity } from '../../../rules/values/money.ts';
import { api } from '../../api.ts';
import { copyToClipboard } from '../../kit/data/clipboard.ts';
import { outcomeOf } from '../../kit/data/outcome.ts';
import { act, useBusy } from '../../kit/dialogs/act.tsx';
import { Modal } from '../../kit/dialogs/overlay.tsx';
import { toast } from '../../kit/dialogs/toast.tsx';

function formatBytes(bytes: number | null | undefined): string {
  if (bytes === null || bytes === undefined) return '—';
  if (bytes < 1024) return `${bytes} B`;
  return bytes < 1_048_576 ? `${(bytes / 1024).toFixed(1)} KB` : `${(bytes / 1_048_576).toFixed(2)} MB`;
}

const about = (report: Diagnostics): [label: string, value: string][] => [
  ['Version', report.version],
  ['Desktop platform', report.platformVersion],
  ['Runtime', report.runtimeVersion],
  ['HTML engine', report.engineVersion],
  ['Platform', `${report.platform} (${report.arch})`],
];

/** What support needs to know about this installation, as Markdown. */
function buildDiagnosticsReport(report: Diagnostics): string {
  return [
    `## ${DISPLAY_NAME} — Diagnostics`,
    `Captured: ${report.capturedAt}`,
    '',
    '### App',
    ...about(report).map(([label, value]) => `- ${`${label}:`.padEnd(11)} ${value}`),
    '',
    '### Database',
    `- Path: ${report.dbPath}`,
    `- Size: ${formatBytes(report.dbSizeBytes)}`,
    '',
    '### Row counts',
    ...Object.entries(report.counts).map(([name, count]) => `- ${name}: ${count ?? '—'}`),
    '',
    '### Last 100 log lines',
    '```',
    report.logTail.trim() || '(empty)',
    '```',
  ].join('\n');
}

const MAILED = 4000;

async function emailSupport(report: Diagnostics): Promise<void> {
  const address = productIdentity.supportEmail;
  const subject = `Support request — ${DISPLAY_NAME} ${report.version}`;
  const body = buildDiagnosticsReport(report).slice(0, MAILED);
  const link = `mailto:${address}?subject=${encodeURIComponent(subject)}&body=${encodeURIComponent(body)}`;
  const opened = await Promise.resolve(api.openExternal(link)).then(outcomeOf, () => ({ ok: false }));
  if (opened.ok) return;
  if (await copyToClipboard(`To: ${address}\nSubject: ${subject}\n\n${body}`)) {
    toast.success(`Report copied to clipboard — paste it into a new email to ${address}`, { duration: 6000 });
  } else {
    toast.error('Could not open mail client — copy the report manually with the Copy button.');
  }
}

async function copyReport(report: Diagnostics): Promise<void> {
  if (await copyToClipboard(buildDiagnosticsReport(report))) toast.success('Diagnostics copied to clipboard');
  else toast.error('Clipboard write failed');
}

export function SystemDiagnostics({ onClose }: { onClose: () => void }) {
  const [report, setReport] = useState<Diagnostics>();
  const [load, loading] = useBusy(async () => {
    const outcome = await act(() => api.getDiagnostics(), { failed: error => `Failed to load diagnostics: ${error || 'unknown'}` });
    if (outcome.ok) setReport(outcome.value);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each opening reads anew.
  useEffect(() => void load(), []);

  const wait = 'Wait for the report to load first';
  const footer = (
    <>
      <button type="button" className="button" title="Close this diagnostics report" onClick={onClose}>
        Close
      </button>
      <button
        type="button"
        className="button"
        disabled={loading}
        aria-busy={loading}
        title={loading ? 'Loading fresh diagnostics…' : 'Re-fetch the latest report from the local DB + log files'}
        onClick={load}
      >
        <RefreshCw /> Refresh
      </button>
      <button
        type="button"
        className="button"
        disabled={!report}
        title={report ? 'Copy the report as markdown — paste into a support email' : wait}
        onClick={() => report && copyReport(report)}
      >
        Copy Report
      </button>
      <button
        type="button"
        className="button main"
        disabled={!report}
        title={report ? 'Open your mail client with the report pre-filled to send to support' : wait}
        onClick={() => report && emailSupport(report)}
      >
        Email Support
      </button>
    </>
  );
  return (
    <Modal size="lg" title="System Diagnostics" onClose={onClose} footer={footer}>
      {report ? <Report of={report} /> : <p className="quiet">Loading…</p>}
    </Modal>
  );
}

function Report({ of: report }: { of: Diagnostics }) {
  const log = report.logTail.trim();
  return (
    <div className="diagnostics">
      <Section icon={<AppWindow />} title="App">
        <dl className="two">
          {about(report).map(([label, value]) => (
            <Field key={label} label={label} value={value} />
          ))}
        </dl>
      </Section>
      <Section icon={<Database />} title="Database">
        <dl>
          <Field label="Path" value={<code>{report.dbPath}</code>} />
          <Field label="Size" value={formatBytes(report.dbSizeBytes)} />
        </dl>
        <div className="counts">
          {Object.entries(report.counts).map(([name, count]) => (
            <div key={name}>
              <b>{formatQuantity(count ?? 0)}</b>
              <small>{name.replace(/[A-Z]/g, letter => ` ${letter.toLowerCase()}`)}</small>
            </div>
          ))}
        </div>
      </Section>
      <Section icon={<ScrollText />} title={`Error log (${log ? log.split('\n').length : 0} lines)`}>
        <pre>{log || '(no entries)'}</pre>
        <small>{report.logPath}</small>
      </Section>
    </div>
  );
}

const Section = ({ icon, title, children }: { icon: ReactNode; title: string; children: ReactNode }) => (
  <section>
    <h3>
      {icon} {title}
    </h3>
    {children}
  </section>
);

const Field = ({ label, value }: { label: string; value?: ReactNode }) => (
  <div>
    <dt>{label}</dt>
    <dd>{value || '—'}</dd>
  </div>
);
