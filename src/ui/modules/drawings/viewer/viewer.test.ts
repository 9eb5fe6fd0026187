import { expect, test } from 'vitest';
import { draggedShape, markupAt, markupsOnPage } from './markups.ts';
import { sharedCache } from './shared-cache.ts';
import { canvasSize, fitZoom } from './zoom.ts';

test('a document that is stuck or pushed out of the cache is closed when its last view lets go, and a failed load is tried again', async () => {
  const [loaded, closed]: string[][] = [[], []];
  const load = async (key: string) => (loaded!.push(key) && key === 'broken' ? Promise.reject(new Error(key)) : key);
  const lease = sharedCache(2, { load, close: key => closed!.push(key), isBroken: async key => key === 'stuck' });
  const use = async (key: string) => {
    const { value, release } = lease(key);
    await value.catch(() => {});
    release();
  };
  const shown = lease('a');
  for (const key of ['b', 'a', 'c', 'd']) await use(key);
  expect(closed).toEqual(['b']);
  shown.release();
  for (const key of ['broken', 'broken']) await use(key);
  expect(closed).toEqual(['b', 'a', 'c']);
  await use('stuck');
  await expect.poll(() => closed).toEqual(['b', 'a', 'c', 'stuck']);
  expect(loaded).toEqual(['a', 'b', 'c', 'd', 'broken', 'broken', 'stuck']);
});

test('a canvas never outgrows what the browser can hold, and a fitted page needs no scroll bar', () => {
  expect(canvasSize({ width: 600, height: 400 }, 2)).toEqual({ width: 1200, height: 800 });
  expect(canvasSize({ width: 3456 * 8, height: 2592 * 8 }, 2)).toEqual({ width: 6531, height: 4898 });
  expect(canvasSize({ width: 40_000, height: 500 }, 1).width).toBe(16_384);
  expect(fitZoom({ width: 3456, height: 2592 }, { width: 1200, height: 495 })).toBe(0.18);
});

test('markups show on their page, older ones on all; a rectangle is picked whichever way it was dragged', () => {
  const backwards = draggedShape(
    'rect',
    [
      { x: 0.75, y: 0.75 },
      { x: 0.25, y: 0.5 },
    ],
    '#000000',
  );
  const rows = [
    { id: 'old', shape_json: '{"type":"text","x":0.5,"y":0.6}' },
    { id: 'unreadable', shape_json: '{' },
    { id: 'box', shape_json: JSON.stringify({ ...backwards, page: 3 }) },
  ];
  expect([1, 3].map(page => markupsOnPage(rows, page).map(({ id }) => id))).toEqual([['old'], ['old', 'box']]);
  expect([0.6, 0.4].map(y => markupAt(markupsOnPage(rows, 3), { x: 0.5, y })?.id)).toEqual(['box', undefined]);
  expect(
    draggedShape(
      'rect',
      [
        { x: 0, y: 0 },
        { x: 0.5, y: 0.005 },
      ],
      '#000000',
    ),
  ).toBeUndefined();
});
