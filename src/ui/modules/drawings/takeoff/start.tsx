import { FileUp, FolderOpen, Ruler, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { ImportProgress, RecentProject } from '../../../../contract/tile.ts';
import { plainDate } from '../../../../rules/values/dates.ts';
import { api } from '../../../api.ts';
import {
  ActionButton,
  act,
  EmptyState,
  FormField,
  fileName,
  Modal,
  ProgressBar,
  Select,
  showDialog,
  useBusy,
  useMayWrite,
  useRead,
} from '../../../kit/index.ts';

function progressText({ stage, page, pages }: ImportProgress): string {
  if (stage === 'copying') return 'Copying the PDF…';
  return stage === 'saving' ? 'Saving the project…' : `Preparing pages: ${page} of ${pages} done`;
}

function ImportDialog({ pdfPath, close }: { pdfPath: string; close(): void }) {
  const { data: qualities } = useRead(api.tile.getQualityPresets);
  const [chosenDpi, setChosenDpi] = useState<number>();
  const [progress, setProgress] = useState<ImportProgress>();
  const [error, setError] = useState<string>();
  const dpiHigh = chosenDpi ?? qualities?.default;
  useEffect(() => api.tile.onIngestEvent(setProgress), []);

  const [run, busy] = useBusy(async () => {
    setError(undefined);
    const projectPath = await api.tile.pickSaveTkdraw(fileName(pdfPath));
    if (!projectPath) return;
    const answer = await api.tile.createProject({ pdfPath, projectPath, dpiHigh });
    setProgress(undefined);
    if (answer.success) close();
    else setError(answer.error);
  });

  return (
    <Modal
      title="Import Drawing for Takeoff"
      size="sm"
      onClose={() => busy || close()}
      onConfirm={run}
      confirmLabel="Choose Place and Import"
      confirmDisabled={busy}
      busyLabel="Importing…"
    >
      <div className="stack takeoff-import">
        <b>{fileName(pdfPath)}</b>
        <FormField label="Quality" hint="A finer quality shows more when zoomed in, and takes more time and disk space.">
          <Select value={dpiHigh} disabled={busy} onChange={event => setChosenDpi(Number(event.target.value))}>
            {qualities?.presets.map(({ id, label, dpi }) => (
              <option key={id} value={dpi}>
                {label} ({dpi} dpi)
              </option>
            ))}
          </Select>
        </FormField>
        {progress && (
          <div role="status">
            {progressText(progress)}
            <ProgressBar label="Import" percent={(100 * progress.page) / progress.pages} />
          </div>
        )}
        {error && (
          <p role="alert" className="text-red">
            {error}
          </p>
        )}
      </div>
    </Modal>
  );
}

async function importPdf(): Promise<void> {
  const pdfPath = await api.tile.pickPdf();
  if (pdfPath) await showDialog(close => <ImportDialog pdfPath={pdfPath} close={close} />);
}

async function openProject(path: string | null): Promise<void> {
  if (path) await act(() => api.tile.openProject(path));
}

/** Shown while no takeoff project is open. */
export function Start({ recents }: { recents: RecentProject[] }) {
  const mayWrite = useMayWrite();
  return (
    <div className="takeoff-start">
      <EmptyState
        icon={<Ruler />}
        title="Measure quantities on a drawing"
        message="Import a PDF to make a takeoff project. It is a folder of its own that you can copy, mail or back up."
        action={
          <div className="line">
            <ActionButton label="Open Project" icon={<FolderOpen />} run={async () => openProject(await api.tile.pickOpenTkdraw())} />
            {mayWrite && <ActionButton label="Import PDF" icon={<FileUp />} tone="main" run={importPdf} />}
          </div>
        }
      />
      {recents.length > 0 && (
        <section className="card" aria-label="Recent Projects">
          <h2>Recent Projects</h2>
          <ul className="row-list">
            {recents.map(({ path, name, lastOpened }) => (
              <li key={path}>
                <button type="button" title={path} onClick={() => openProject(path)}>
                  <b className="cut">{name}</b>
                  <small className="cut">
                    {plainDate(new Date(lastOpened))} · {path}
                  </small>
                </button>
                <ActionButton
                  iconOnly
                  label={`Remove "${name}" from this list`}
                  icon={<X />}
                  run={() => act(() => api.tile.forgetRecent(path))}
                />
              </li>
            ))}
          </ul>
        </section>
      )}
    </div>
  );
}
