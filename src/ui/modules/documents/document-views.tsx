import { ExternalLink, Eye, FolderOpen, Tag, Trash2 } from 'lucide-react';
import type { Ref } from 'react';
import { api } from '../../api.ts';
import {
  ActionButton,
  act,
  Badge,
  type Column,
  FileIcon,
  isImageFile,
  isPdfFile,
  Modal,
  openInDefaultApp,
  previewFile,
  showDialog,
  toast,
  useGrowingList,
  useMayWrite,
} from '../../kit/index.ts';
import { documentName, formatFileSize, type ProjectDocument, tagsOf, uploadDate, uploaderOf } from './rules.ts';

type Props = { document: ProjectDocument };

function DeleteDocumentDialog({ document, onClose }: Props & { onClose: () => void }) {
  const remove = async () => {
    const outcome = await act(() => api.deleteDocument(document.id), { done: 'Document deleted', failed: 'Database error' });
    if (outcome.ok) onClose();
  };
  const buttons = (
    <>
      <ActionButton label="Cancel" run={onClose} />
      <ActionButton tone="danger" label="Delete" icon={<Trash2 />} run={remove} />
    </>
  );
  return (
    <Modal size="sm" title="Delete Document" onClose={onClose} footer={buttons}>
      <p>
        Delete <b>{documentName(document)}</b>? This cannot be undone.
      </p>
    </Modal>
  );
}

function DocumentActions({ document, inRow }: Props & { inRow?: boolean }) {
  const mayWrite = useMayWrite();
  const name = documentName(document);
  const canPreview = isImageFile(name) || isPdfFile(name);
  const withPath = (run: (path: string) => unknown) => () =>
    document.file_path ? run(document.file_path) : toast.error('No file path stored for this document');
  return (
    <span className={inRow ? 'row-actions' : 'card-actions'}>
      {canPreview && (
        <ActionButton
          iconOnly={inRow}
          tone="quiet"
          label="Preview"
          hint="Preview in app (no download)"
          icon={<Eye />}
          run={withPath(path => previewFile(path, name))}
        />
      )}
      <ActionButton
        iconOnly={inRow}
        tone={canPreview ? undefined : 'quiet'}
        label="Open"
        hint="Open file in default app"
        icon={<ExternalLink />}
        run={withPath(openInDefaultApp)}
      />
      <ActionButton
        iconOnly={inRow}
        label="Folder"
        hint={inRow ? 'Show in Windows Explorer' : 'Show file in Windows Explorer'}
        icon={<FolderOpen />}
        run={withPath(path =>
          act(() => api.showInExplorer(path), { failed: error => `Could not show in Explorer${error && `: ${error}`}` }),
        )}
      />
      {mayWrite && (
        <ActionButton
          iconOnly
          tone="danger"
          label="Delete"
          hint="Delete this document"
          icon={<Trash2 />}
          run={() => showDialog(close => <DeleteDocumentDialog document={document} onClose={() => close()} />)}
        />
      )}
    </span>
  );
}

const Name = ({ document }: Props) => (
  <span className="named" title={documentName(document)}>
    <FileIcon name={documentName(document)} />
    <strong className="cut">{documentName(document)}</strong>
    {Number(document.version) > 1 && <Badge tone="blue">v{document.version}</Badge>}
  </span>
);

const Tags = ({ document }: Props) => (
  <span className="tags">
    {tagsOf(document).map((tag, index) => (
      <Badge key={index}>
        <Tag aria-hidden="true" />
        {tag}
      </Badge>
    ))}
  </span>
);

function DocumentCard({ document, ref }: Props & { ref?: Ref<HTMLElement> }) {
  const uploader = uploaderOf(document);
  return (
    <article ref={ref} className="card document">
      <Name document={document} />
      <p className="quiet">
        {[formatFileSize(document.file_size), uploader && `By ${uploader}`, uploadDate(document)].filter(Boolean).join(' · ')}
      </p>
      <Tags document={document} />
      <DocumentActions document={document} />
    </article>
  );
}

export function DocumentGrid({ documents }: { documents: ProjectDocument[] }) {
  const { drawn, refAt } = useGrowingList(documents);
  return (
    <div className="documents">
      {drawn.map((document, index) => (
        <DocumentCard key={document.id} ref={refAt(index)} document={document} />
      ))}
    </div>
  );
}

export const DOCUMENT_COLUMNS: Column<ProjectDocument>[] = [
  { label: 'File', value: documentName, show: document => <Name document={document} /> },
  { label: 'Size', key: 'file_size', align: 'right', show: document => formatFileSize(document.file_size) },
  { label: 'Uploaded By', value: uploaderOf },
  { label: 'Date', value: uploadDate },
  { label: 'Tags', key: 'tags', show: document => (tagsOf(document).length > 0 ? <Tags document={document} /> : '—') },
  { align: 'right', show: document => <DocumentActions document={document} inRow /> },
];
