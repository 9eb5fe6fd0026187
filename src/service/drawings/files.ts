import { join, resolve } from 'node:path';
import { rowById } from '../core/database.ts';
import { desktop } from '../core/desktop.ts';
import { assertInside, isFile } from '../files/paths.ts';

export const drawingsDir = (project: number | string) => join(desktop().folders.userData, 'drawings', String(project));

/** A stored path made absolute; one that leads out of the user-data folder is refused. */
export function storedFile(path: string): string {
  const { userData } = desktop().folders;
  return assertInside(resolve(userData, path), userData);
}

/** Undefined when the sheet or its file is gone. */
export function sheetFile(sheetId: string): string | undefined {
  const sheet = rowById('drawing_sheets', sheetId);
  const file = sheet && storedFile(sheet.pdf_path);
  return file && isFile(file) ? file : undefined;
}
