import { statSync } from 'node:fs';
import { database, inTransaction } from '../../service/core/database.ts';
import { errorText } from '../../service/core/errors.ts';
import { connect } from './connection.ts';
import { activeDataRoot, databaseFile } from './storage-mode.ts';

const LOST = /^SQLITE_(IOERR|CANTOPEN|READONLY)/;
const isLoss = (error: unknown) => LOST.test((error as { code?: string } | null)?.code ?? '');
let isLost = false;

/** A read-only folder can be opened and read. */
function isWritable(): boolean {
  try {
    inTransaction(() => database().pragma(`user_version = ${database().pragma('user_version', { simple: true })}`));
    return true;
  } catch (error) {
    return !isLoss(error);
  }
}

/**
 * The user-facing message for a failed operation. Also reopens the database after a network drive dropped out, because the old
 * connection stays broken when the drive returns.
 */
export function explainFailure(error: unknown): string {
  const root = activeDataRoot();
  const code = (error as { code?: string } | null)?.code ?? '';
  if (code.startsWith('SQLITE_BUSY'))
    return 'Another computer or program is using the company data just now, so nothing was saved. Please try again in a moment.';
  if (code === 'SQLITE_FULL') return `The disk is full, so nothing was saved. Make room on it and save again.\n${root.dataRoot}`;
  isLost ||= root.isShared && isLoss(error);
  if (!isLost) return errorText(error);
  try {
    if (statSync(databaseFile(root)).size > 0) {
      connect();
      isLost = false;
      return isWritable()
        ? 'The shared company folder was out of reach for a moment. Please try again.'
        : `The shared company folder cannot be written, so nothing was saved. Check your rights to it.\n${root.dataRoot}`;
    }
  } catch (reason) {
    console.warn(`[storage] ${root.dataRoot} is out of reach: ${errorText(reason)}`);
  }
  return `The shared company folder is out of reach, so nothing was saved. Check the network and try again.\n${root.dataRoot}`;
}
