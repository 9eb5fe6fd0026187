import type { LevelRow } from '../../../../../contract/tile.ts';
import type { Camera, Size } from './camera.ts';

type Level = Omit<LevelRow, 'id' | 'page_id' | 'lod'>;

interface TileCoordinate {
  col: number;
  row: number;
}

/** A coarser level is taken only when it is this much finer than needed, so that the choice does not flap at a boundary. */
const DOWN_HYSTERESIS = 1.15;

/** The position of the level of detail to draw at a zoom, given the position chosen before (-1 for none). */
export function chooseLOD(levels: readonly Pick<Level, 'scale'>[], zoom: number, previous: number): number {
  const firstReaching = (scale: number) => {
    const index = levels.findIndex(level => level.scale >= scale);
    return index < 0 ? levels.length - 1 : index;
  };
  const current = levels[previous];
  if (!current || current.scale < zoom) return firstReaching(zoom);
  // All the way down in one step: a level passed on the way would be fetched for the whole page and never be seen.
  return Math.min(previous, firstReaching(zoom * DOWN_HYSTERESIS));
}

/** The tiles in view with a ring of `buffer` tiles around them, nearest to the centre first. */
export function visibleTiles(level: Level, { zoom, panX, panY }: Camera, viewport: Size, buffer: number): TileCoordinate[] {
  const side = (level.tile_px / level.scale) * zoom;
  const range = (pan: number, length: number, count: number) =>
    [Math.max(0, Math.floor(-pan / side) - buffer), Math.min(count - 1, Math.ceil((length - pan) / side) - 1 + buffer)] as const;
  const [col0, col1] = range(panX, viewport.w, level.cols);
  const [row0, row1] = range(panY, viewport.h, level.rows);

  const tiles: TileCoordinate[] = [];
  for (let row = row0; row <= row1; row++) for (let col = col0; col <= col1; col++) tiles.push({ col, row });
  const [centreCol, centreRow] = [Math.floor((col0 + col1) / 2), Math.floor((row0 + row1) / 2)];
  const distance = ({ col, row }: TileCoordinate) => (col - centreCol) ** 2 + (row - centreRow) ** 2;
  return tiles.sort((a, b) => distance(a) - distance(b));
}

/** Where a tile lies on the page. Those of the last column and row are cut off at the page's edge. */
export function tileWorldRect({ tile_px, scale, page_px_w, page_px_h }: Level, { col, row }: TileCoordinate) {
  const [left, top] = [col * tile_px, row * tile_px];
  return { x: left / scale, y: top / scale, w: Math.min(tile_px, page_px_w - left) / scale, h: Math.min(tile_px, page_px_h - top) / scale };
}
