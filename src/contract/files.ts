import type { Row } from '../schema/tables.ts';
import { alias, type Id, open, read, write } from './operation.ts';

export interface FileDialog {
  title?: string;
  defaultPath?: string;
  buttonLabel?: string;
  filters?: { name: string; extensions: string[] }[];
  properties?: ('openFile' | 'openDirectory' | 'multiSelections' | 'createDirectory')[];
}

export type LegalDocument = 'EULA' | 'TERMS_OF_SERVICE' | 'PRIVACY_POLICY';

export interface Attached {
  id: Id;
  filename: string;
  file_path: string;
  size: number;
}

const saveFileDialog = read<(dialog?: FileDialog) => string | null>({ channel: 'file:save-dialog' });

export const files = {
  /** One path, or a list when several files or folders may be chosen; null when the chooser was closed. */
  openFileDialog: read<(dialog?: FileDialog) => string | string[] | null>({ channel: 'file:open-dialog' }),
  saveFileDialog,
  fileSaveDialog: alias('saveFileDialog', saveFileDialog),
  writeTextFile: read<(path: string, content: string) => { ok: true; path: string; bytes: number }>({ channel: 'file:write-text' }),
  copyToProject: write<(sourcePath: string, project: Id, module: string) => string>({ channel: 'file:copy-to-project' }),
  copyToCerts: write<(sourcePath: string) => { path: string; name: string }>({ channel: 'file:copy-to-certs' }),
  getFileSize: read<(path: string) => number>({ channel: 'file:get-file-size' }),
  /** These two return an error message, or an empty string on success. */
  openPath: read<(path: string) => string>({ channel: 'file:open-path' }),
  openFile: read<(path: string) => string>({ channel: 'file:open-file' }),
  showInExplorer: read<(path: string) => void>({ channel: 'file:show-in-explorer' }),
  fileToDataUrl: read<(path: string) => string>({ channel: 'file:to-data-url' }),
  readLegalDoc: open.bare<(document: LegalDocument) => { ok: true; text: string; path: string } | { ok: false; error: string }>({
    channel: 'legal:read-doc',
  }),

  listBidAttachments: read<(bid: Id) => Row<'bid_attachments'>[]>({ channel: 'bid:list-attachments' }),
  addBidAttachment: write<(file: { bidId: Id; sourcePath: string; docType?: string }) => Attached>({ channel: 'bid:add-attachment' }),
  deleteBidAttachment: write<(id: Id) => { ok: true }>({ channel: 'bid:delete-attachment' }),
  openBidAttachment: read<(id: Id) => { ok: true }>({ channel: 'bid:open-attachment' }),
  listProjectAttachments: read<(project: Id) => Row<'project_attachments'>[]>({ channel: 'project:list-attachments' }),
  addProjectAttachment: write<(file: { projectId: Id; sourcePath: string; docType?: string; moduleRef?: string }) => Attached>({
    channel: 'project:add-attachment',
  }),
  deleteProjectAttachment: write<(id: Id) => { ok: true }>({ channel: 'project:delete-attachment' }),
  openProjectAttachment: read<(id: Id) => { ok: true }>({ channel: 'project:open-attachment' }),
  updateProjectAttachmentDocType: write<(id: Id, docType: string) => { ok: true }>({ channel: 'project:update-attachment-doctype' }),
};
