import { join } from 'node:path';
import { installFromSystem, prepareMachine, root } from './prepare.mjs';

/** Loads TypeScript files of the program and its tests into this process: `loader.ssrLoadModule(path)`. Close it at the end. */
export async function openLoader(configFile = false) {
  prepareMachine();
  process.chdir(root);
  const { createServer } = await import('vite');
  const loader = await createServer({ configFile, server: { middlewareMode: true, ws: false }, appType: 'custom', logLevel: 'error' });
  const { findBrowser } = await loader.ssrLoadModule(join(root, 'src/platform/browser.ts'));
  if (!findBrowser()) installFromSystem('chromium');
  return loader;
}
