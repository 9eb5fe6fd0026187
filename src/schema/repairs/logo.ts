import { readFileSync, statSync } from 'node:fs';
import { extname } from 'node:path';
import type Database from 'better-sqlite3';

const MEDIA_TYPES: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.svg': 'image/svg+xml',
  '.webp': 'image/webp',
  '.bmp': 'image/bmp',
};

/** Older versions stored the logo's path, which breaks when the file moves. Store the picture itself. */
export function keepLogoItself(database: Database.Database): void {
  const path = database.prepare(`select value from app_settings where key = 'logo_path'`).pluck().get() as string | null | undefined;
  // Every window can read the logo, so no other file may become one.
  const type = path && !path.startsWith('data:') && MEDIA_TYPES[extname(path).toLowerCase()];
  if (!type || !statSync(path, { throwIfNoEntry: false })?.isFile()) return;
  const picture = `data:${type};base64,${readFileSync(path, 'base64')}`;
  database.prepare(`update app_settings set value = ? where key = 'logo_path'`).run(picture);
}
