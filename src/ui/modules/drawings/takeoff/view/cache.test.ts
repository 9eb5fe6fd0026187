import { expect, test } from 'vitest';
import { TileCache } from './cache.ts';

/** A cache with room for two tiles in each tier. A texture is its tile's name. */
function smallCache() {
  const log = { fetched: [] as string[], closed: [] as string[], deleted: [] as string[] };
  const cache = new TileCache<string>({
    loader: {
      async fetchTile(name) {
        log.fetched.push(name);
        if (name === 'missing') throw new Error('HTTP 404');
        return { name, width: 1, height: 1, close: () => log.closed.push(name) } as unknown as ImageBitmap;
      },
    },
    gpu: { createTexture: bitmap => (bitmap as unknown as { name: string }).name, deleteTexture: name => void log.deleted.push(name) },
    onDirty() {},
    gpuBudget: 8,
    ramBudget: 8,
  });
  const arrivals = () => new Promise(resolve => setTimeout(resolve));
  const frame = (...names: string[]) => {
    cache.beginFrame(names);
    return names.flatMap(name => cache.get(name) ?? []).join('');
  };
  return { cache, log, frame, arrivals };
}

test('a view larger than the budget is fetched once and uploaded two tiles a frame; what leaves the view is evicted oldest first', async () => {
  const { log, frame, arrivals } = smallCache();
  const view = [...'abcde'];
  expect([frame(...view), frame(...view)]).toEqual(['', '']);
  await arrivals();
  expect([frame(...view), frame(...view), frame(...view)]).toEqual(['ab', 'abcd', 'abcde']);
  expect(log).toEqual({ fetched: view, closed: view, deleted: [] });

  frame('a', 'f');
  await arrivals();
  expect(log.deleted).toEqual(['b', 'c', 'd']);
});

test('a tile of the page before is released when it arrives, and a failed one is asked for again', async () => {
  const { cache, log, frame, arrivals } = smallCache();
  frame('a');
  cache.flushPending();
  frame('missing');
  await arrivals();
  expect([frame('a', 'missing'), log.closed, log.fetched]).toEqual(['', ['a'], ['a', 'missing', 'a', 'missing']]);
});
