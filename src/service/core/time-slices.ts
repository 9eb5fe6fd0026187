import { setImmediate } from 'node:timers/promises';

const SLICE_MS = 15;

/** Iterates over `items` and lets other calls run in between, so that a long read does not hold up the windows. */
export async function* inTimeSlices<Item>(items: Iterable<Item>): AsyncGenerator<Item> {
  let resumed = performance.now();
  for (const item of items) {
    yield item;
    if (performance.now() - resumed < SLICE_MS) continue;
    await setImmediate();
    resumed = performance.now();
  }
}
