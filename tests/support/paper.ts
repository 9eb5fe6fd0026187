/*
 * Bundles the page module in memory, opens a blank document in a browser and injects the bundle,
 * whose exports become the global `paper`. The caller has to close the browser.
 */
import { chromium, type Page } from 'playwright-core';
import { build } from 'rolldown';
import { findBrowser } from '../../src/platform/browser.ts';

type Paper = typeof import('./paper-page.tsx');

/** A bare page in a real browser with everything of `paper-page.tsx` in reach as `paper`. */
export async function openPaperPage(): Promise<{ page: Page; close(): Promise<void> }> {
  const { output } = await build({
    input: new URL('paper-page.tsx', import.meta.url).pathname,
    transform: { define: { 'process.env.NODE_ENV': '"production"' } },
    output: { format: 'iife', name: 'paper' },
    logLevel: 'silent',
    write: false,
  });
  const browser = await chromium.launch({ executablePath: findBrowser() });
  const page = await browser.newPage();
  await page.setContent('<!doctype html><main></main>');
  // Comes after `setContent`, because the bundle appends to the body as soon as it runs.
  await page.addScriptTag({ content: output[0].code });
  return { page, close: () => browser.close() };
}

declare global {
  var paper: Paper;
}
