import { readFile, realpath } from 'node:fs/promises';
import { join } from 'node:path';
import type { Served } from '../platform/page-server.ts';
import { errorText } from '../service/core/errors.ts';
import { isInside } from '../service/files/paths.ts';
import { tileLog } from './log.ts';
import { getActive } from './projects.ts';

const TILE_PATH = /^[\w./-]+$/;
const MISSING = new Set<unknown>(['ENOENT', 'ENOTDIR', 'EISDIR']);

const refusal = (status: number, text: string): Served => ({ status, type: 'text/plain; charset=utf-8', bytes: text });

/** Answers `<project key>/<tile path>` from the open project's `tiles` folder, without touching a database. */
export async function serveTile(address: string): Promise<Served> {
  try {
    const [key, ...parts] = decodeURIComponent(address).split('/');
    const path = parts.join('/');
    if (!TILE_PATH.test(path) || path.includes('..')) return refusal(403, 'forbidden');
    const project = getActive();
    if (!project || project.key !== key) return refusal(404, 'no active project');
    // A project may have come by mail, with links that lead out of it.
    const tiles = join(await realpath(project.path), 'tiles');
    const file = await realpath(join(tiles, path));
    if (!isInside(file, tiles)) return refusal(403, 'forbidden');
    return { type: 'image/webp', bytes: await readFile(file), headers: { 'Cache-Control': 'public, max-age=86400' } };
  } catch (error) {
    if (MISSING.has((error as NodeJS.ErrnoException).code)) return refusal(404, 'not found');
    tileLog().error('proto', 'tile fetch failed', error);
    return refusal(500, `internal error: ${errorText(error)}`);
  }
}
