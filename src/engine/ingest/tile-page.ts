import { createHash } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import type { PageJob, TiledPage, TileLevel } from '../../service/drawings/pdf-process.ts';
import type { PdfPage } from './pdfium.ts';
import { cutTile, planLevels, pyramidStrips, TILE_PX, type TilePixels } from './pyramid.ts';

sharp.cache(false);
sharp.concurrency(1);

/** More than 200 inches at the best quality: beyond any real sheet, and it would fill the disk. */
const LONGEST_SIDE_PX = 65_536;

type TileFile = Omit<TileLevel['tiles'][number], 'col' | 'row'>;

/** Line work is kept lossless, since lossy tiles dull thin coloured lines. Scans and photographs would be five times as large that way. */
function encode({ rgb, width, height, whiteShare }: TilePixels, scale: number): Promise<Buffer> {
  // Past 200 dpi there are so many tiles that the time of the import counts for more than their size.
  const effort = scale > 200 / 72 ? 0 : 2;
  const options = whiteShare >= 0.5 ? { lossless: true, effort: 1, quality: 1 } : { quality: 80, effort };
  return sharp(rgb, { raw: { width, height, channels: 3 } })
    .webp(options)
    .toBuffer();
}

/** Writes the page's pyramid of WebP tiles. */
export async function tilePage(page: PdfPage, { pageIndex, dpi, staging, folder }: PageJob): Promise<TiledPage> {
  const { width, height, rotation } = page;
  if (!((Math.max(width, height) * dpi) / 72 <= LONGEST_SIDE_PX)) throw new Error('the page is too large for this quality');
  const levels: TileLevel[] = planLevels(width, height, dpi).map(level => ({ ...level, tiles: [] }));
  const finest = levels.at(-1)!;
  mkdirSync(join(staging, 'tiles', folder), { recursive: true });

  const files = new Map<string, TileFile>();
  async function write(name: string, tile: TilePixels, scale: number): Promise<TileFile> {
    const image = await encode(tile, scale);
    const file = { path: `${folder}/${name}.webp`, bytes: image.length, hash: createHash('sha256').update(image).digest('hex') };
    writeFileSync(join(staging, 'tiles', file.path), image);
    files.set(name, file);
    return file;
  }

  const buffer = new Uint8Array(TILE_PX * TILE_PX * 3 + 1);
  for (const strip of pyramidStrips(levels, (top, rows) => page.renderStrip(finest.scale, top, finest.pagePxW, rows))) {
    const { level, row } = strip;
    for (let col = 0; col < level.cols; col++) {
      const tile = cutTile(strip, col, buffer);
      // Blank tiles of one size share a file.
      const name = tile.whiteShare === 1 ? `white-${tile.width}x${tile.height}` : `${level.lod}-${col}-${row}`;
      levels[level.lod]!.tiles.push({ col, row, ...(files.get(name) ?? (await write(name, tile, level.scale))) });
    }
  }
  return { pageIndex, width, height, rotation, levels };
}
