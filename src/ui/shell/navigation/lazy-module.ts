import type { ComponentType } from 'react';
import { isChunkLoadError, reloadOnce } from '../system/reload.ts';
import { isModuleId, loadModule, type ModuleId, prefetchModules } from './registry.ts';

const ATTEMPTS = 3;

const pause = (milliseconds: number) => new Promise(resolve => setTimeout(resolve, milliseconds));

/** Loads a screen's code with retries. After the third failure the window reloads, once. */
async function loadWithRetry<Screen>(load: () => Promise<Screen>, name = 'module'): Promise<Screen> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await load();
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error);
      if (!isChunkLoadError(message)) throw error;
      console.warn(`[modules] ${name} attempt ${attempt}/${ATTEMPTS} failed: ${message}`);
      await pause(250 * 2 ** (attempt - 1));
      if (attempt < ATTEMPTS) continue;
      if (await reloadOnce()) console.warn(`[modules] ${name} gave up after ${ATTEMPTS} attempts — reloading window`);
      throw error;
    }
  }
}

const screens = new Map<ModuleId, ComponentType>();

/** The module's screen, if its code is loaded. */
export const screenOf = (id: ModuleId): ComponentType | undefined => screens.get(id);

async function keepScreen(id: ModuleId): Promise<ComponentType> {
  const screen = await loadModule(id);
  screens.set(id, screen);
  return screen;
}

export const fetchScreen = (id: ModuleId): Promise<ComponentType> => loadWithRetry(() => keepScreen(id), id);

const prefetched = new Set<ModuleId>();

/** Fetches a module's code ahead of time. A failure is silent: the module is fetched again later. */
export function prefetchModule(id: string): void {
  if (!isModuleId(id) || prefetched.has(id)) return;
  prefetched.add(id);
  keepScreen(id).catch(() => prefetched.delete(id));
}

/** Prefetches one module per idle callback. Returns a function that stops it. */
export function prefetchWhenIdle(active: ModuleId): () => void {
  const idle = window.requestIdleCallback ?? ((run: () => void) => setTimeout(run, 50));
  const cancel = window.cancelIdleCallback ?? clearTimeout;
  const left = prefetchModules.filter(id => id !== active);
  const step = () => {
    const id = left.shift();
    if (!id) return;
    prefetchModule(id);
    handle = idle(step, { timeout: 1500 });
  };
  let handle = idle(step, { timeout: 2000 });
  return () => cancel(handle);
}
