import { randomBytes } from 'node:crypto';
import { readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { backup } from '../../contract/backup.ts';
import type { Handlers } from '../../contract/operation.ts';
import { closeDatabase } from '../core/database.ts';
import { desktop } from '../core/desktop.ts';
import { errorText } from '../core/errors.ts';
import { REMEMBER_LOGIN_FILE, TOKENS_FILE } from './protected-files.ts';

const TOKEN_LIFETIME_MS = 60_000;
const QUIT_DELAY_MS = 1500;
/** Relative to the user-data folder. A database in a shared folder is not deleted, since others use it. */
const DELETED = [
  ...['.schema-app-version', '.last-company', 'config.json', TOKENS_FILE, REMEMBER_LOGIN_FILE, 'gmail-token.enc'],
  ...['projects', 'logos', 'backups', 'library', 'bids', 'drawings', 'certifications'],
];
/** The database, its journals, the copies kept by restores, and the takeoff index, log and recent list. */
const DATABASES = /^(harbrook\.db|corrupted-|hbk-tiles)/;

const dataIn = (userData: string) => readdirSync(userData).filter(name => DELETED.includes(name) || DATABASES.test(name));

let issued: { token: string; expiresAt: number } | undefined;

/** Deletes this computer's data, when it was confirmed within the last minute. */
export const privacyDeletion: Handlers<typeof backup, 'privacyRequestDeleteToken' | 'privacyDeleteAccount'> = {
  privacyRequestDeleteToken() {
    issued = { token: randomBytes(16).toString('hex'), expiresAt: Date.now() + TOKEN_LIFETIME_MS };
    return issued;
  },

  privacyDeleteAccount(confirmed) {
    if (!issued || confirmed?.confirmationToken !== issued.token || Date.now() > issued.expiresAt) {
      return { ok: false, reason: 'Invalid or expired confirmation token. Re-confirm from Settings → Security.' };
    }
    issued = undefined;
    const { userData } = desktop().folders;
    const reasons: string[] = [];
    try {
      closeDatabase();
    } catch (error) {
      console.warn(`[privacy] the database could not be closed: ${errorText(error)}`);
    }
    for (const name of dataIn(userData)) {
      try {
        rmSync(join(userData, name), { recursive: true, force: true });
      } catch (error) {
        reasons.push(errorText(error));
      }
    }
    const left = dataIn(userData);
    if (left.length > 0) return { ok: false, reason: `Could not delete ${left.join(', ')} in ${userData}. ${reasons.join(' ')}`.trim() };
    setTimeout(() => void desktop().quit(), QUIT_DELAY_MS);
    return { ok: true, deletedAt: new Date().toISOString() };
  },
};
