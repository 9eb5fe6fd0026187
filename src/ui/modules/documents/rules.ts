import { plainDate } from '../../../rules/values/dates.ts';
import { searchable } from '../../../rules/values/values.ts';
import type { Row } from '../../../schema/tables.ts';

export type ProjectDocument = Row<'documents'>;

export const documentName = ({ filename, title }: ProjectDocument) => filename || title || 'Untitled';
export const uploaderOf = ({ uploaded_by, issued_by }: ProjectDocument) => uploaded_by || issued_by;

export function uploadDate({ uploaded_at, issued_date }: ProjectDocument): string {
  const date = uploaded_at || issued_date;
  return date ? plainDate(date) : '';
}

export const tagsOf = ({ tags }: ProjectDocument) =>
  (tags ?? '')
    .split(',')
    .map(tag => tag.trim())
    .filter(Boolean);

export const matchesSearch = (document: ProjectDocument, search: string) =>
  [documentName(document), document.tags, document.uploaded_by].some(text => searchable(text).includes(searchable(search)));

const UNITS = ['B', 'KB', 'MB', 'GB'];

export function formatFileSize(bytes: number | null): string {
  if (!bytes) return '0 B';
  const unit = Math.min(UNITS.length - 1, Math.floor(Math.log2(bytes) / 10));
  return `${Number((bytes / 1024 ** unit).toFixed(1))} ${UNITS[unit]}`;
}
