import { readFileSync, statSync } from 'node:fs';
import { extname } from 'node:path';
import type Database from 'better-sqlite3';

const MEDIA_TYPES: Record<string, string> = {
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.svg': 'image/svg+xml',
  '.webp': 'image/webp',
};

/** Older versions stored the logo's path, which breaks when the file moves. Store the picture itself. */
export function keepLogoItself(database: Database.Database): void {
  const path = database.prepare(`select value from app_settings where key = 'logo_path'`).pluck().get() as string | null | undefined;
  if (!path || path.startsWith('data:') || !statSync(path, { throwIfNoEntry: false })?.isFile()) return;
  const type = MEDIA_TYPES[extname(path).toLowerCase()] ?? 'image/png';
  const picture = `data:${type};base64,${readFileSync(path, 'base64')}`;
  database.prepare(`update app_settings set value = ? where key = 'logo_path'`).run(picture);
}
