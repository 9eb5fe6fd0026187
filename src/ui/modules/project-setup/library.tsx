import { FolderOpen, FolderSearch, RefreshCw } from 'lucide-react';
import { useContext, useEffect, useState } from 'react';
import type { BundleFile } from '../../../contract/backup.ts';
import { localDateAndTime } from '../../../rules/values/dates.ts';
import { plural } from '../../../rules/values/text.ts';
import { api } from '../../api.ts';
import { ModuleVisible } from '../../kit/data/app-context.ts';
import { ActionButton, act, Banner, outcomeOf, toast, useBusy, useStored } from '../../kit/index.ts';
import { warnOfIncompleteImport } from '../../shell/index.ts';

const REFUSALS: Record<string, string> = {
  PATH_NOT_FOUND: 'Folder does not exist.',
  NOT_A_DIRECTORY: 'That path is a file, not a folder.',
  READ_FAILED: 'Could not read the folder. Check permissions.',
};

interface Listing {
  files?: BundleFile[];
  error?: string;
}

async function list(folder: string): Promise<Listing> {
  try {
    const outcome = outcomeOf(await api.browseProjectFolder(folder));
    if (outcome.ok) return { files: 'projects' in outcome.value ? outcome.value.projects : [] };
    return { error: REFUSALS[outcome.error ?? ''] ?? (outcome.error || 'Failed to browse folder.') };
  } catch (error) {
    return { error: (error as Error).message || 'Failed to browse folder.' };
  }
}

/** Checks whether a file is a project bundle, with the reason if it is not. */
async function check({ path, filename }: BundleFile) {
  const answer = await api.importProjectFromPath(path);
  if (!answer.success || answer.data.ok) return answer;
  const { error, message } = answer.data;
  const reason =
    error === 'NOT_A_VALID_PROJECT_BUNDLE' ? `${filename} is not a valid project bundle.` : message || 'Could not open project.';
  return { success: false as const, error: reason };
}

async function importBundle(file: BundleFile): Promise<void> {
  const found = await act(() => check(file), { failed: 'Could not open project.' });
  if (!found.ok || !('bundlePath' in found.value)) return;
  const { bundlePath } = found.value;
  const imported = await act(() => api.importProject(bundlePath), {
    busy: 'Importing project…',
    failed: 'Import failed',
  });
  if (imported.ok && !warnOfIncompleteImport(imported.value)) toast.success(`"${imported.value.name}" imported successfully.`);
}

const size = (bytes: number): string => {
  if (!(bytes > 0)) return '—';
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1024 ** 2) return `${(bytes / 1024).toFixed(1)} KB`;
  if (bytes < 1024 ** 3) return `${(bytes / 1024 ** 2).toFixed(1)} MB`;
  return `${(bytes / 1024 ** 3).toFixed(2)} GB`;
};

/** Lists the project bundles in a folder, for one-click import. */
export function Library() {
  const [folder, setFolder] = useStored('hbk_project_browse_folder', '');
  const [round, setRound] = useState(0);
  const [listing, setListing] = useState<Listing & { of?: string }>({});
  const [reading, setReading] = useState(false);
  const shown = useContext(ModuleVisible);
  const [take, importing] = useBusy(importBundle);
  const busy = reading || importing;

  // biome-ignore lint/correctness/useExhaustiveDependencies: `round` is incremented to read the folder again.
  useEffect(() => {
    if (!folder || !shown) return;
    let wanted = true;
    setReading(true);
    void list(folder).then(found => {
      if (!wanted) return;
      setListing({ ...found, of: folder });
      setReading(false);
    });
    return () => {
      wanted = false;
    };
  }, [folder, shown, round]);

  const pickFolder = async () => {
    const picked = await act(api.pickProjectBrowseFolder, { failed: 'Failed to browse folder.' });
    if (picked.ok && 'folder' in picked.value) setFolder(picked.value.folder);
  };
  const { files = [], error } = listing.of === folder ? listing : {};

  return (
    <section className="library card padded stack" aria-labelledby="project-library" data-no-print>
      <header className="heading">
        <div>
          <h2 id="project-library">Browse Project Library</h2>
          <p>Point at a folder (NAS, USB, Dropbox) — pick a project to import.</p>
        </div>
        <div className="buttons">
          <ActionButton
            label="Refresh"
            hint="Refresh the list"
            icon={<RefreshCw className={busy ? 'turning' : undefined} />}
            disabled={!folder || busy}
            run={() => setRound(round + 1)}
          />
          <ActionButton label={folder ? 'Change Folder' : 'Pick Folder'} icon={<FolderSearch />} run={pickFolder} />
        </div>
      </header>
      {folder && (
        <p className="line quiet" title={folder}>
          <FolderOpen aria-hidden="true" />
          <span className="cut">{folder}</span>
        </p>
      )}
      {!folder && <p className="quiet">No folder selected. Click "Pick Folder" above to choose where your project files live.</p>}
      {error && (
        <Banner tone="red" role="alert">
          {error}
        </Banner>
      )}
      {folder && !error && files.length === 0 && !busy && (
        <p className="quiet">
          No .hbkx project files in this folder. Export a project from another install, place the .hbkx file here, then click Refresh.
        </p>
      )}
      {files.length > 0 && (
        <>
          <div className="tiles">
            {files.map(file => (
              <button key={file.path} type="button" className="card tile" disabled={busy} onClick={() => take(file)}>
                <strong className="cut">{file.displayName}</strong>
                <span className="quiet cut">{file.filename}</span>
                <span className="quiet">
                  {size(file.sizeBytes)} · {localDateAndTime(file.modifiedAt)}
                </span>
              </button>
            ))}
          </div>
          <p className="quiet small">{plural(files.length, 'project')} found · click any card to import.</p>
        </>
      )}
    </section>
  );
}
