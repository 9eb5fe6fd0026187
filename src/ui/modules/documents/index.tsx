import { Download, Folder, FolderOpen, Paperclip, Printer, Upload } from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';
import type { Id } from '../../../contract/operation.ts';
import { api } from '../../api.ts';
import {
  ActionButton,
  AttachmentsPanel,
  Badge,
  EmptyState,
  exportRecords,
  type Project,
  printTable,
  ReadFailure,
  type RowOrder,
  SearchField,
  Skeleton,
  Switch,
  Table,
  useAppContext,
  useRead,
} from '../../kit/index.ts';
import { DOCUMENT_FOLDERS } from './choices.ts';
import { DOCUMENT_COLUMNS, DocumentGrid } from './document-views.tsx';
import { matchesSearch, type ProjectDocument, uploadDate } from './rules.ts';
import { UploadDialog } from './upload-dialog.tsx';
import './documents.css';

/** The last entry of the folder column: the files of the title bar's panel, which are kept apart from the folders. */
const ATTACHMENTS = 'Attachments';
const VIEWS = ['Grid', 'List'];

const EXPORTED = [
  { key: 'filename', label: 'Filename' },
  { key: 'folder', label: 'Folder' },
  { key: 'version', label: 'Version' },
  { key: 'uploaded_by', label: 'Uploaded By' },
  { key: 'tags', label: 'Tags' },
  { key: 'notes', label: 'Notes' },
] as const;
const PRINTED = [{ label: 'Date', value: uploadDate }, ...EXPORTED];

/** A folder's count shows once the folder has been opened. */
function FolderCount({ project, folder, selected }: { project: Id; folder: string; selected: boolean }) {
  const [opened, setOpened] = useState(false);
  if (selected && !opened) setOpened(true);
  const { data = [] } = useRead(api.getDocuments, opened ? project : undefined, folder);
  return data.length > 0 && <Badge tone="blue">{data.length}</Badge>;
}

interface FolderProps {
  project: Project;
  folder: string;
  search: string;
  view: string;
  /** The search field and the view switch, whose state outlives a change of folder. */
  controls: ReactNode;
}

function FolderContents({ project, folder, search, view, controls }: FolderProps) {
  const { mayWrite } = useAppContext();
  const [uploading, setUploading] = useState(false);
  const { data, error } = useRead(api.getDocuments, project.id, folder);
  const shown = data?.filter(document => matchesSearch(document, search)) ?? [];
  const order = useRef<RowOrder<ProjectDocument>>(null);
  const inOrder = () => order.current?.(shown) ?? shown;
  const upload = () => setUploading(true);

  const body = () => {
    if (!data) return !error && <Skeleton />;
    if (shown.length === 0 && search) return <EmptyState icon={<FolderOpen />} title="No documents match your search." />;
    if (shown.length === 0) {
      const action = mayWrite && <ActionButton tone="quiet" label="Upload the first document" run={upload} />;
      return <EmptyState icon={<FolderOpen />} title={`No documents in ${folder} yet.`} action={action} />;
    }
    return view === 'Grid' ? (
      <DocumentGrid documents={shown} />
    ) : (
      <div className="card">
        <Table label={folder} columns={DOCUMENT_COLUMNS} data={shown} order={order} />
      </div>
    );
  };

  return (
    <>
      <header className="heading">
        <h1 className="named" data-print-title>
          <FolderOpen className="text-yellow" aria-hidden="true" />
          {folder} <span className="quiet">({shown.length})</span>
        </h1>
        <div className="buttons" data-no-print>
          {controls}
          <ActionButton
            label="Export CSV"
            icon={<Download />}
            run={() => exportRecords(inOrder(), `documents-${folder.toLowerCase()}`, EXPORTED)}
          />
          <ActionButton
            label="Print"
            icon={<Printer />}
            run={() => printTable({ title: `Documents — ${folder}`, columns: PRINTED, rows: inOrder(), outOf: data?.length, project })}
          />
          {mayWrite && <ActionButton tone="main" label="Upload" icon={<Upload />} run={upload} />}
        </div>
      </header>
      <ReadFailure error={error} />
      {body()}
      {uploading && <UploadDialog project={project.id} folder={folder} onClose={() => setUploading(false)} />}
    </>
  );
}

export default function DocumentHub() {
  const { project } = useAppContext();
  const [folder, setFolder] = useState(DOCUMENT_FOLDERS[0]!);
  const [search, setSearch] = useState('');
  const [view, setView] = useState(VIEWS[0]!);
  if (!project) return <EmptyState icon={<Folder />} title="Select a project to view documents." />;

  const controls = (
    <>
      <SearchField placeholder="Search files…" value={search} onChange={setSearch} />
      <Switch label="View" names={VIEWS} value={view} onChange={setView} />
    </>
  );
  return (
    <div className="document-hub" key={project.id}>
      <nav className="folder-list" aria-label="Folders">
        <h2>Folders</h2>
        {[...DOCUMENT_FOLDERS, ATTACHMENTS].map(name => (
          <button key={name} type="button" aria-current={name === folder} onClick={() => setFolder(name)}>
            {name === ATTACHMENTS ? <Paperclip aria-hidden="true" /> : <Folder aria-hidden="true" />}
            <span className="cut">{name}</span>
            {name !== ATTACHMENTS && <FolderCount project={project.id} folder={name} selected={name === folder} />}
          </button>
        ))}
      </nav>
      <div className="screen" data-print-area>
        {folder === ATTACHMENTS ? (
          <AttachmentsPanel parentId={project.id} title={ATTACHMENTS} moduleRef="documents" />
        ) : (
          <FolderContents {...{ project, folder, search, view, controls }} />
        )}
      </div>
    </div>
  );
}
