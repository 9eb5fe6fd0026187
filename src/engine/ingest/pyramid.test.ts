import { expect, test } from 'vitest';
import { cutTile, planLevels, pyramidStrips } from './pyramid.ts';

test.each([
  [3456, 2592, 200, '300x225 600x450 1200x900 2400x1800 4800x3600 9600x7200'],
  [513, 10, 72, '257x5 513x10'],
  [512, 512, 72, '512x512'],
])('a page of %d × %d points at %d dpi is halved down to one tile', (width, height, dpi, sizes) => {
  const levels = planLevels(width, height, dpi);
  expect(levels.map(level => `${level.pagePxW}x${level.pagePxH}`).join(' ')).toBe(sizes);
  expect(levels.at(-1)!.scale).toBe(dpi / 72);
});

test('strips of odd sizes average into the coarser levels without a seam', () => {
  // 5 × 5 pixels in tiles of 2: red grows to the right, blue downward.
  const draw = (top: number, height: number) =>
    Uint32Array.from({ length: 5 * height }, (_, index) => (index % 5) * 40 + (((top + Math.floor(index / 5)) * 40) << 16));
  const tiles: Record<string, string> = {};
  for (const strip of pyramidStrips(planLevels(5, 5, 72, 2), draw)) {
    for (let col = 0; col < strip.level.cols; col++) {
      tiles[`${strip.level.lod}-${col}-${strip.row}`] = cutTile(strip, col, new Uint8Array(13)).rgb.join();
    }
  }
  expect(Object.keys(tiles)).toHaveLength(9 + 4 + 1);
  expect(tiles).toMatchObject({
    '2-2-2': '160,0,160',
    '1-0-0': '20,0,20,100,0,20,20,0,100,100,0,100',
    '1-0-1': '20,0,160,100,0,160',
    '0-0-0': '60,0,60,160,0,60,60,0,160,160,0,160',
  });
});
