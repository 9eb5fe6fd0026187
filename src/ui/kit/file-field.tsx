import { Eye, FileText, Image, Paperclip, X } from 'lucide-react';
import { type DragEvent, lazy, Suspense, useState } from 'react';
import { api } from '../api.ts';
import { outcomeOf } from './act.tsx';
import { fileName, isImageFile, sizeText } from './file-names.ts';
import { toast } from './toast.tsx';

export interface PickedFile {
  name: string;
  path: string;
  /** Bytes; 0 when unknown. */
  size: number;
}

export interface FileFieldProps {
  /** A bare path will do. */
  value: PickedFile | string | null | undefined;
  onChange: (file: PickedFile | null) => void;
  label?: string;
  hint?: string;
  prompt?: string;
  /** Endings without the dot. */
  accept?: string[];
  compact?: boolean;
  id?: string;
}

const DOCUMENTS = ['pdf', 'doc', 'docx', 'xls', 'xlsx', 'csv', 'png', 'jpg', 'jpeg', 'gif', 'webp', 'svg', 'txt', 'dwg', 'dxf'];

const Preview = lazy(async () => ({ default: (await import('./files.tsx')).FilePreviewModal }));

/** One file of a record, kept by its path: browse or drop, preview, remove. */
export function FileField({ value, onChange, label = 'File', hint, prompt, accept = DOCUMENTS, compact, id }: FileFieldProps) {
  const [over, setOver] = useState(false);
  const [preview, setPreview] = useState(false);
  const picked = typeof value === 'string' ? { name: fileName(value), path: value, size: 0 } : value;

  const take = async (path: string, size?: number) => {
    const known = size ?? outcomeOf(await api.getFileSize(path).catch(() => 0));
    onChange({ name: fileName(path), path, size: typeof known === 'number' ? known : known.ok ? known.value : 0 });
  };
  const browse = async () => {
    const filters = [
      { name: 'Documents & Images', extensions: accept },
      { name: 'All Files', extensions: ['*'] },
    ];
    const outcome = outcomeOf(
      await api
        .openFileDialog({ title: `Select ${label || 'Document'}`, filters })
        .catch((error: Error) => ({ ok: false as const, error: error.message })),
    );
    if (!outcome.ok) {
      if (outcome.error) toast.error(`Could not open file: ${outcome.error}`);
      return;
    }
    const path = Array.isArray(outcome.value) ? outcome.value[0] : outcome.value;
    if (path) await take(path);
  };
  const drop = async (event: DragEvent) => {
    event.preventDefault();
    setOver(false);
    const file = event.dataTransfer.files[0];
    if (!file) return;
    const path = await api.getPathForFile(file);
    if (path) onChange({ name: file.name, path, size: file.size });
    else toast.error(`Could not read ${file.name}`);
  };

  const Icon = isImageFile(picked?.name) ? Image : FileText;
  return (
    <div className={`file-field ${compact ? 'compact' : ''}`}>
      {label && <span className="field-label">{label}</span>}
      {picked?.path ? (
        <div className="file" title={picked.path}>
          <Icon aria-hidden="true" />
          <span className="cut">{picked.name}</span>
          {picked.size > 0 && <span className="quiet">{sizeText(picked.size)}</span>}
          <button type="button" className="icon-button" aria-label="Preview" title="Preview" onClick={() => setPreview(true)}>
            <Eye />
          </button>
          <button type="button" className="icon-button" aria-label="Remove file" title="Remove file" onClick={() => onChange(null)}>
            <X />
          </button>
        </div>
      ) : (
        <button
          id={id}
          type="button"
          className={`drop ${over ? 'over' : ''}`}
          onClick={browse}
          onDragOver={event => {
            event.preventDefault();
            setOver(true);
          }}
          onDragLeave={() => setOver(false)}
          onDrop={drop}
        >
          <Paperclip aria-hidden="true" />
          {over ? 'Drop to attach' : (prompt ?? (compact ? 'Attach Document' : 'Click to browse or drag & drop'))}
        </button>
      )}
      {hint && <p className="hint">{hint}</p>}
      {preview && picked && (
        <Suspense>
          <Preview filePath={picked.path} displayName={picked.name} onClose={() => setPreview(false)} />
        </Suspense>
      )}
    </div>
  );
}
