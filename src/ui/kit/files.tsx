import { useEffect, useState } from 'react';
import { api } from '../api.ts';
import { ActionButton, act, outcomeOf } from './act.tsx';
import { fileName, isImageFile } from './file-names.ts';
import { Modal } from './overlay.tsx';

export { FileField } from './file-field.tsx';
export { cleanFileName, fileName, isImageFile, isPdfFile, sizeText } from './file-names.ts';

export interface FilePreviewProps {
  filePath: string;
  displayName?: string;
  onClose: () => void;
}

/** A picture in place; every other file opens in the program that the system uses for it. */
export function FilePreviewModal({ filePath, displayName = fileName(filePath), onClose }: FilePreviewProps) {
  const [picture, setPicture] = useState<string>();
  useEffect(() => {
    if (!isImageFile(filePath)) return;
    const show = async () => {
      const outcome = outcomeOf(await api.fileToDataUrl(filePath));
      if (outcome.ok) setPicture(outcome.value);
    };
    show().catch(() => {});
  }, [filePath]);
  const open = () => act(() => api.openPath(filePath), { done: '', failed: 'Could not open the file' });
  return (
    <Modal title={displayName} size="lg" onClose={onClose} disableBackdropClose={false} footer={<ActionButton label="Open" run={open} />}>
      {picture ? <img className="preview" src={picture} alt={displayName} /> : <p className="quiet">{filePath}</p>}
    </Modal>
  );
}
