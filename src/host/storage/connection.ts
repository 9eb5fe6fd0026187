import { prepareSchema } from '../../schema/prepare.ts';
import { closeDatabase, database, openDatabase } from '../../service/core/database.ts';
import { errorText } from '../../service/core/errors.ts';
import { forgetColumns } from '../../service/core/writer.ts';
import { migrateLegacySecrets } from '../../service/settings/store.ts';
import { activeDataRoot, databaseFile } from './storage-mode.ts';

/** A network knows no write-ahead log, and has delays and other computers to wait for. */
const SETTINGS = {
  local: ['journal_mode = WAL', 'foreign_keys = ON', 'cache_size = -32000', 'synchronous = NORMAL', 'busy_timeout = 5000'],
  shared: ['journal_mode = DELETE', 'synchronous = FULL', 'cache_size = -16000', 'busy_timeout = 15000', 'foreign_keys = ON'],
};

/** Opens the company's database, which becomes the one that every operation uses. */
export function connect(): void {
  const root = activeDataRoot();
  // The waiting time holds for the settings themselves too.
  openDatabase(databaseFile(root), { timeout: 15_000 });
  for (const setting of SETTINGS[root.mode]) database().pragma(setting);
}

/** Brings the open database to the schema of this version. */
export function completeDatabase(): void {
  prepareSchema(database());
  forgetColumns();
  migrateLegacySecrets();
}

/** Opens what now lies at the place of the company's database. */
export function reopenDb(): boolean {
  try {
    connect();
    completeDatabase();
    return true;
  } catch (error) {
    console.error(`[backup:restore] reopen failed: ${errorText(error)}`);
    closeQuietly();
    return false;
  }
}

export function closeQuietly(): void {
  try {
    closeDatabase();
  } catch (error) {
    console.warn(`[storage] the database could not be closed: ${errorText(error)}`);
  }
}
