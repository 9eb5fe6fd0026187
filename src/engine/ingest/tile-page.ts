import { createHash } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import type { PageJob, TiledPage, TileLevel } from '../../service/drawings/pdf-process.ts';
import type { PdfPage } from './pdfium.ts';
import { cutTile, planLevels, pyramidStrips, TILE_PX, type TilePixels } from './pyramid.ts';

sharp.cache(false);
sharp.concurrency(1);

/** 200 inches. Tiles of a longer sheet have a lower resolution, or they would fill the disk. */
const LONGEST_SIDE_PT = 14_400;

type TileFile = Omit<TileLevel['tiles'][number], 'col' | 'row'>;

/** Line work is kept lossless, since lossy tiles dull thin coloured lines. Scans and photographs would be five times as large that way. */
function encode({ rgb, width, height, whiteShare }: TilePixels): Promise<Buffer> {
  // Encoding is most of an import's time. For lossy tiles effort 0 takes half as long as 2, and they come out about as large and sharp.
  const options = whiteShare >= 0.5 ? { lossless: true, effort: 1, quality: 1 } : { quality: 75, effort: 0 };
  return sharp(rgb, { raw: { width, height, channels: 3 } })
    .webp(options)
    .toBuffer();
}

/** Writes the page's pyramid of WebP tiles. */
export async function tilePage(page: PdfPage, { pageIndex, dpi, userUnit, staging, folder }: PageJob): Promise<TiledPage> {
  const [width, height] = [page.width * userUnit, page.height * userUnit];
  const pageDpi = dpi * Math.min(1, LONGEST_SIDE_PT / Math.max(width, height));
  const levels: TileLevel[] = planLevels(width, height, pageDpi).map(level => ({ ...level, tiles: [] }));
  const finest = levels.at(-1)!;
  mkdirSync(join(staging, 'tiles', folder), { recursive: true });

  const files = new Map<string, TileFile>();
  async function write(name: string, tile: TilePixels): Promise<TileFile> {
    const image = await encode(tile);
    const file = { path: `${folder}/${name}.webp`, bytes: image.length, hash: createHash('sha256').update(image).digest('hex') };
    writeFileSync(join(staging, 'tiles', file.path), image);
    files.set(name, file);
    return file;
  }

  const buffer = new Uint8Array(TILE_PX * TILE_PX * 3 + 1);
  const draw = (top: number, rows: number) => page.renderStrip(finest.scale * userUnit, top, finest.pagePxW, rows);
  for (const strip of pyramidStrips(levels, draw)) {
    const { level, row } = strip;
    for (let col = 0; col < level.cols; col++) {
      const tile = cutTile(strip, col, buffer);
      // Blank tiles of one size share a file.
      const name = tile.whiteShare === 1 ? `white-${tile.width}x${tile.height}` : `${level.lod}-${col}-${row}`;
      levels[level.lod]!.tiles.push({ col, row, ...(files.get(name) ?? (await write(name, tile))) });
    }
  }
  return { pageIndex, width, height, rotation: page.rotation, levels };
}
